import type { Brick } from '../../core/models/brick'
import styles from './crop-fan.module.css'
import { PhotoCrop } from './photo-crop'

interface CropFanProps {
  photo: string
  bricks: readonly Pick<Brick, 'partId' | 'crop'>[]
}

/** Pictures of up to three selected bricks, stacked like cards. */
export function CropFan({ photo, bricks }: CropFanProps) {
  return (
    <span className={styles.fan} data-count={Math.min(bricks.length, 3)}>
      {bricks.slice(0, 3).map((brick) => (
        <PhotoCrop key={brick.partId} photo={photo} crop={brick.crop} className={styles.crop} />
      ))}
    </span>
  )
}
