import { memo } from 'react'
import type { Brick } from '../../../core/models/brick'
import { Icon, PhotoCrop, PickMark, Pressable, useLongPress } from '../../../design-system'
import { useText } from '../../../l10n'
import { accessibleNameOf } from '../accessible-name'
import styles from './brick-tile.module.css'

interface BrickTileProps {
  /** URL of the scan's photo. */
  photo: string
  brick: Brick
  /** Whether the brick is selected; undefined unless the user is selecting several bricks. */
  isPicked?: boolean
  onTap: (brick: Brick) => void
  onLongPress?: (brick: Brick) => void
  testId?: string
}

/**
 * Shows a brick as it appears in the photo. A removed brick stays visible, so that the user can restore it.
 */
export const BrickTile = memo(function BrickTile({
  photo,
  brick,
  isPicked,
  onTap,
  onLongPress,
  testId,
}: BrickTileProps) {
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
