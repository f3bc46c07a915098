import { useText } from '../../l10n'
import { FrostedButton } from '../frosted-box/frosted-box'
import { openSheet } from '../sheet/sheet'
import { WebFrame, type WebPage } from './web-frame'
import styles from './web-frame.module.css'

/** Shows a web page in a sheet above the current page. */
export async function openWebSheet(page: WebPage): Promise<void> {
  await openSheet((close) => <WebSheet page={page} onClose={close} />, {
    label: page.title,
    isFullHeight: true,
  })
}

function WebSheet({ page, onClose }: { page: WebPage; onClose: () => void }) {
  const t = useText()
  return (
    <div className={styles.sheet}>
      <WebFrame {...page} />
      <FrostedButton icon="close-m" label={t('Close')} className={styles.close} onClick={onClose} />
    </div>
  )
}
