import { useStateOf } from '../../../core/use-state-of'
import { useText } from '../../../l10n'
import type { ScannerBloc } from '../scan/scanner-bloc'
import styles from './parts-count.module.css'

/** Counts the revealed bricks. A separate component, so that only the count renders again for each brick. */
export function PartsCount({ scanner }: { scanner: ScannerBloc }) {
  const t = useText()
  const count = useStateOf(scanner, ({ status, partsCount }) =>
    status === 'finish' || (status === 'processing' && partsCount > 0) ? partsCount : null,
  )
  return (
    <div className={styles.count} data-shown={count !== null} data-testid="partsCount">
      <p className="regular-35">{count}</p>
      <p className="medium-16">{t('partsScannedCaption', { count: count ?? 0 })}</p>
    </div>
  )
}
