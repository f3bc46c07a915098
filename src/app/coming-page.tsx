import { EmptyState } from '../design-system'
import styles from './coming-page.module.css'
import { type Text, useText } from '../l10n'

export function ComingPage({ title }: { title: Text }) {
  const t = useText()
  return <EmptyState icon="filter-brick-m" text={t(title)} className={styles.page} />
}
