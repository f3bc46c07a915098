import { IconButton } from '../../../design-system'
import { useText } from '../../../l10n'
import type { ScanImageSource } from '../camera/scan-images'
import { ScanDebugMenuButton } from './scan-debug-menu-button'
import styles from './scanner-top-bar.module.css'

interface ScannerTopBarProps {
  onClose: () => void
  onHowTo: () => void
  onImageChosen: (source: ScanImageSource) => void
}

export function ScannerTopBar({ onClose, onHowTo, onImageChosen }: ScannerTopBarProps) {
  const t = useText()
  return (
    <header className={styles.bar}>
      <ScanDebugMenuButton onImageChosen={onImageChosen} />
      <IconButton icon="question-m" label={t('How to scan bricks')} onClick={onHowTo} />
      <IconButton icon="close-M-thin-enlarged" label={t('Close')} onClick={onClose} />
    </header>
  )
}
