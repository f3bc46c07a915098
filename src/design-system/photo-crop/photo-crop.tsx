import type { Box } from '../../core/models/brick'
import styles from './photo-crop.module.css'

interface PhotoCropProps {
  /** Address of the scan photo. */
  photo: string
  /**
   * Section of the photo, in the photo's pixels. It is stretched to fill the element, so both should have the
   * same aspect ratio.
   */
  crop: Box
  className?: string
}

/** Shows a section of the scan photo. The browser decodes the photo only once for all crops. */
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
