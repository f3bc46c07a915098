import { useText } from '../l10n'
import styles from './offline-banner.module.css'

export function OfflineBanner({ isShown }: { isShown: boolean }) {
  const t = useText()
  return (
    <output className={styles.banner} data-shown={isShown || undefined}>
      {isShown && t('No Internet. Reconnecting…')}
    </output>
  )
}
