import { useText } from '../../l10n'
import { Icon } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import styles from './follow-button.module.css'

interface FollowButtonProps {
  isFollowing: boolean
  onToggle: () => void
  /** Whom, for a screen reader: many of these buttons stand in one list. */
  userName: string
  /** Outlined, for places that have their own colour. */
  isQuiet?: boolean
  testId?: string
}

export function FollowButton({ isFollowing, onToggle, userName, isQuiet, testId }: FollowButtonProps) {
  const t = useText()
  const label = isFollowing ? t('Following') : t('Follow')
  return (
    <Pressable
      aria-label={`${label}: ${userName}`}
      aria-pressed={isFollowing}
      data-testid={testId}
      className={isQuiet ? `${styles.follow} ${styles.quiet}` : styles.follow}
      onClick={onToggle}
    >
      {isFollowing && <Icon name="checkmark-s" />}
      {label}
    </Pressable>
  )
}
