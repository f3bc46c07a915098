import type { ScanMode } from '../../core/models/scan-mode'
import type { PartsSourceItem } from '../../core/models/user-parts-info'
import { AppImage, ScanFrame } from '../../design-system'
import styles from './source-preview.module.css'

/** Number of pictures shown for each source. */
const maxPictures: Record<ScanMode, number> = { single: 1, collection: 4, multiscan: 2 }

interface PartsSourcePreviewProps {
  mode: ScanMode
  items: readonly PartsSourceItem[]
}

/**
 * Shows pictures of the scan, the sets or the pockets in a square of 52px with a dashed frame. The CSS
 * property `--scan-frame-colour` sets the colour of the frame.
 */
export function PartsSourcePreview({ mode, items }: PartsSourcePreviewProps) {
  return (
    <ScanFrame fine gap={0} radius={9} className={styles.preview}>
      <span className={styles[mode]} data-count={Math.min(items.length, maxPictures[mode])}>
        {items.slice(0, maxPictures[mode]).map(({ imageUrl }, index) => (
          <AppImage
            // Image URLs aren't unique: the user may own the same set twice.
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
