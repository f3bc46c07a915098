import { useText } from '../../l10n'
import { Icon } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import styles from './follow-button.module.css'

interface FollowButtonProps {
  isFollowing: boolean
  onToggle: () => void
  /** Added to the accessible name, so that screen readers can tell the buttons of a list apart. */
  userName: string
  /** Shows a border instead of the pink background. */
  isOutlined?: boolean
  /** Default: an id that depends on `isFollowing`. */
  testId?: string
}

/**
 * The button is always wide enough for both labels, so that the layout doesn't shift when the label changes.
 */
export function FollowButton({ isFollowing, onToggle, userName, isOutlined, testId }: FollowButtonProps) {
  const t = useText()
  return (
    <Pressable
      aria-label={`${isFollowing ? t('Following') : t('Follow')}: ${userName}`}
      aria-pressed={isFollowing}
      data-testid={testId ?? (isFollowing ? 'followingScreenUnfollowButton' : 'followingScreenFollowButton')}
      className={isOutlined ? `${styles.follow} ${styles.outlined}` : styles.follow}
      onClick={onToggle}
    >
      <span className={styles.label} data-shown={isFollowing}>
        <Icon name="checkmark-s" />
        {t('Following')}
      </span>
      <span className={styles.label} data-shown={!isFollowing}>
        {t('Follow')}
      </span>
    </Pressable>
  )
}
