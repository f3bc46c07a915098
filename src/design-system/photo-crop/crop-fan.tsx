import type { PilePart } from '../../core/models/pile-part'
import styles from './crop-fan.module.css'
import { PhotoCrop } from './photo-crop'

interface CropFanProps {
  photo: string
  parts: readonly Pick<PilePart, 'partId' | 'crop'>[]
}

/** Pictures of up to three selected parts, stacked like cards. */
export function CropFan({ photo, parts }: CropFanProps) {
  return (
    <span className={styles.fan} data-count={Math.min(parts.length, 3)}>
      {parts.slice(0, 3).map((part) => (
        <PhotoCrop key={part.partId} photo={photo} crop={part.crop} className={styles.crop} />
      ))}
    </span>
  )
}
