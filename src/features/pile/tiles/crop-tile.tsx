import { memo } from 'react'
import type { PilePart } from '../../../core/models/pile-part'
import { Icon, PhotoCrop, PickMark, Pressable, useLongPress } from '../../../design-system'
import { useText } from '../../../l10n'
import { accessibleNameOf } from '../accessible-name'
import styles from './crop-tile.module.css'

interface PartCropTileProps {
  /** The scan photo's address. */
  photo: string
  part: PilePart
  /** While several are being picked: whether this one is. */
  isPicked?: boolean
  onTap: (part: PilePart) => void
  onLongPress?: (part: PilePart) => void
  testId?: string
}

/** A brick as it lies in the photo. One that was taken out stays, pale and stamped, so that it can come back. */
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
      // By it the focus finds the brick again where it is sorted to.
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
