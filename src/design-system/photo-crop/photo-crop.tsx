import type { Box } from '../../core/models/pile-part'
import styles from './photo-crop.module.css'

interface PhotoCropProps {
  /** The scan photo's address. */
  photo: string
  /** In the photo's pixels. It is stretched to the place, so cut a square for a square. */
  crop: Box
  className?: string
}

/**
 * A part cut out of the scan photo; it fills its place. The browser decodes the photo once and draws all its crops
 * from that.
 */
export function PhotoCrop({ photo, crop: { left, top, right, bottom }, className }: PhotoCropProps) {
  return (
    <svg
      aria-hidden
      viewBox={`${left} ${top} ${right - left} ${bottom - top}`}
      preserveAspectRatio="none"
      className={className ? `${styles.crop} ${className}` : styles.crop}
    >
      <image href={photo} />
    </svg>
  )
}
