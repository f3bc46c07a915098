import { PrimaryButton } from '../../design-system/buttons/primary-button'
import { TopBar } from '../../design-system/top-bar/top-bar'
import { useText } from '../../l10n'
import styles from './page-pending.module.css'

interface PageFailedProps {
  onRetry: () => void
  onBack?: () => void
}

export function PageFailed({ onRetry, onBack }: PageFailedProps) {
  const t = useText()
  return (
    <div className={styles.page}>
      {onBack && <TopBar onBack={onBack} />}
      <div className={styles.message} role="alert">
        <h1 className="medium-23">{t('Something went wrong')}</h1>
        <PrimaryButton onClick={onRetry}>{t('Try again')}</PrimaryButton>
      </div>
    </div>
  )
}

export function PageLoading({ onBack }: { onBack?: () => void }) {
  return (
    <div className={styles.page} aria-busy="true">
      {onBack && <TopBar onBack={onBack} />}
    </div>
  )
}
