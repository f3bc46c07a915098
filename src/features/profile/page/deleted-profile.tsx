import { Icon, PrimaryButton, TopBar } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './deleted-profile.module.css'

/** In the place of a profile whose owner has left. */
export function DeletedProfile({ onBack }: { onBack: () => void }) {
  const t = useText()
  return (
    <>
      <TopBar onBack={onBack} />
      <div className={styles.gone}>
        <span className={styles.portrait} data-testid="publicUserProfileDeletedAvatar">
          <Icon name="deleted-avatar" />
        </span>
        <h1 className={styles.title} data-testid="publicUserProfileDeletedTitle">
          {t('Deleted account')}
        </h1>
        <p className={styles.text} data-testid="publicUserProfileDeletedBody">
          {t('Oops! Looks like this account was deleted by\u00a0the user and no longer exists.')}
        </p>
        <PrimaryButton size="s" tone="grey" className={styles.back} onClick={onBack}>
          {t('Back')}
        </PrimaryButton>
      </div>
    </>
  )
}
