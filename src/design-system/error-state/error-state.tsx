import { useText } from '../../l10n'
import { PrimaryButton } from '../buttons/primary-button'
import { EmptyState } from '../empty-state/empty-state'
import styles from './error-state.module.css'

interface ErrorStateProps {
  /** Default: "Something went wrong". */
  text?: string
  onRetry: () => void
  /** Shows the message in one line, above content that is still available. */
  compact?: boolean
}

/** Error message with a button to retry. */
export function ErrorState({ text, onRetry, compact }: ErrorStateProps) {
  const t = useText()
  const message = text ?? t('Something went wrong')
  const retry = (
    <PrimaryButton size="s" tone="grey" icon={compact ? undefined : 'repeat_thin_m'} onClick={onRetry}>
      {t('Try again')}
    </PrimaryButton>
  )
  return compact ? (
    <div role="alert" className={styles.row}>
      <span className={styles.message}>{message}</span>
      {retry}
    </div>
  ) : (
    <div role="alert">
      <EmptyState
        icon="filter-unknown-m"
        text={
          <>
            <span className={styles.failed}>{message}</span>
            <span className={styles.offline}>{t('You’re offline')}</span>
          </>
        }
        action={retry}
      />
    </div>
  )
}
