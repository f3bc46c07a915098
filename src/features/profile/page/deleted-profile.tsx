import { Icon, PrimaryButton, TopBar } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './deleted-profile.module.css'

interface DeletedProfileProps {
  /** Username, if the signed-in user has blocked this user. */
  blockedName?: string | null
  onBack: () => void
}

/** Replaces the profile of a user who was deleted or blocked. */
export function DeletedProfile({ blockedName, onBack }: DeletedProfileProps) {
  const t = useText()
  return (
    <>
      <TopBar onBack={onBack} />
      <div className={styles.content}>
        <span className={styles.portrait} data-testid="publicUserProfileDeletedAvatar">
          <Icon name="deleted-avatar" />
        </span>
        <h1 className={styles.title} data-testid="publicUserProfileDeletedTitle">
          {blockedName ? t('userBlockedNotice', { name: blockedName }) : t('Deleted account')}
        </h1>
        <p className={styles.text} data-testid="publicUserProfileDeletedBody">
          {blockedName
            ? t("You will no longer see this user's profile, their posted photos, or any other content")
            : t('Oops! Looks like this account was deleted by\u00a0the user and no longer exists.')}
        </p>
        <PrimaryButton size="s" tone="grey" className={styles.back} onClick={onBack}>
          {t('Back')}
        </PrimaryButton>
      </div>
    </>
  )
}
