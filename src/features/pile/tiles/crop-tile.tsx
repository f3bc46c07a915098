import { memo } from 'react'
import type { PilePart } from '../../../core/models/pile-part'
import { Icon, PhotoCrop, PickMark, Pressable, useLongPress } from '../../../design-system'
import { useText } from '../../../l10n'
import { accessibleNameOf } from '../accessible-name'
import styles from './crop-tile.module.css'

interface PartCropTileProps {
  /** URL of the scan's photo. */
  photo: string
  brick: PilePart
  /** Whether the brick is selected; undefined unless the user is selecting several bricks. */
  isPicked?: boolean
  onTap: (brick: PilePart) => void
  onLongPress?: (brick: PilePart) => void
  testId?: string
}

/**
 * Shows a brick as it appears in the photo. A removed brick stays visible, so that the user can restore it.
 */
export const PartCropTile = memo(function PartCropTile({
  photo,
  brick,
  isPicked,
  onTap,
  onLongPress,
  testId,
}: PartCropTileProps) {
  const t = useText()
  const longPress = useLongPress(onLongPress && (() => onLongPress(brick)))
  const isPicking = isPicked !== undefined
  return (
    <Pressable
      {...longPress}
      // Lets `restoreLostFocus` find the button again after sorting.
      name={brick.partId}
      className={styles.tile}
      aria-label={accessibleNameOf(brick, t)}
      aria-pressed={isPicking ? isPicked : brick.isAvailable}
      data-removed={!brick.isAvailable || undefined}
      data-picking={isPicking || undefined}
      data-picked={isPicked || undefined}
      data-testid={testId}
      onClick={() => onTap(brick)}
    >
      <PhotoCrop photo={photo} crop={brick.crop} className={styles.crop} />
      {!brick.isAvailable && !isPicking && (
        <>
          <Icon name="return-m" className={styles.restoreIcon} />
          <span className={styles.stamp}>{t('Removed')}</span>
        </>
      )}
      {isPicking && <PickMark isPicked={isPicked} tone="green" className={styles.mark} />}
    </Pressable>
  )
})
