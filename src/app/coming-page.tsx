import { useNavigator } from '../core/navigation/navigator'
import { EmptyState, TopBar } from '../design-system'
import { type Text, useText } from '../l10n'
import styles from './coming-page.module.css'

export function ComingTab({ title }: { title: Text }) {
  const t = useText()
  return <EmptyState icon="filter-brick-m" text={t(title)} className={styles.tab} />
}

export function ComingPage({ title }: { title: Text }) {
  const t = useText()
  const navigator = useNavigator()
  return (
    <>
      <TopBar title={t(title)} onBack={() => navigator.pop()} />
      <EmptyState icon="filter-brick-m" text="" />
    </>
  )
}
