import { memo } from 'react'
import type { PilePart } from '../../../core/models/pile-part'
import { Icon, PhotoCrop, PickMark, Pressable, useLongPress } from '../../../design-system'
import { useText } from '../../../l10n'
import { accessibleNameOf } from '../accessible-name'
import styles from './crop-tile.module.css'

interface PartCropTileProps {
  /** URL of the scan's photo. */
  photo: string
  part: PilePart
  /** Whether the brick is selected; undefined unless the user is selecting several bricks. */
  isPicked?: boolean
  onTap: (part: PilePart) => void
  onLongPress?: (part: PilePart) => void
  testId?: string
}

/**
 * Shows a brick as it appears in the photo. A removed brick stays visible, so that the user can restore it.
 */
export const PartCropTile = memo(function PartCropTile({
  photo,
  part,
  isPicked,
  onTap,
  onLongPress,
  testId,
}: PartCropTileProps) {
  const t = useText()
  const longPress = useLongPress(onLongPress && (() => onLongPress(part)))
  const isPicking = isPicked !== undefined
  return (
    <Pressable
      {...longPress}
      // Lets `restoreLostFocus` find the button again after sorting.
      name={part.partId}
      className={styles.tile}
      aria-label={accessibleNameOf(part, t)}
      aria-pressed={isPicking ? isPicked : part.isAvailable}
      data-removed={!part.isAvailable || undefined}
      data-picking={isPicking || undefined}
      data-picked={isPicked || undefined}
      data-testid={testId}
      onClick={() => onTap(part)}
    >
      <PhotoCrop photo={photo} crop={part.crop} className={styles.crop} />
      {!part.isAvailable && !isPicking && (
        <>
          <Icon name="return-m" className={styles.restoreIcon} />
          <span className={styles.stamp}>{t('Removed')}</span>
        </>
      )}
      {isPicking && <PickMark isPicked={isPicked} tone="green" className={styles.mark} />}
    </Pressable>
  )
})
