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
  isOutlined?: boolean
  /** Without one it is called by what a tap does. */
  testId?: string
}

/** It keeps its width when its words change, so that nothing beside it moves. */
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
