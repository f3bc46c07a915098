import type { ScanMode } from '../../core/models/scan-mode'
import type { PartsSourceItem } from '../../core/models/user-parts-info'
import { AppImage, ScanFrame } from '../../design-system'
import styles from './source-preview.module.css'

/** How many pictures a source is shown by. */
const maxPictures: Record<ScanMode, number> = { single: 1, collection: 4, multiscan: 2 }

interface PartsSourcePreviewProps {
  mode: ScanMode
  items: readonly PartsSourceItem[]
}

/** The scan, the sets or the pockets in a picture of 52 by 52. `--marks` colours its cutting marks. */
export function PartsSourcePreview({ mode, items }: PartsSourcePreviewProps) {
  return (
    <ScanFrame fine gap={0} radius={9} className={styles.preview}>
      <span className={styles[mode]} data-count={Math.min(items.length, maxPictures[mode])}>
        {items.slice(0, maxPictures[mode]).map(({ imageUrl }, index) => (
          <AppImage
            // The same set may be there twice.
            key={index}
            src={imageUrl}
            alt=""
            fit={mode === 'collection' ? 'contain' : 'cover'}
            className={styles.picture}
          />
        ))}
      </span>
    </ScanFrame>
  )
}
