import type { ReactNode } from 'react'
import type { UserProfile } from '../../core/models/user-profile'
import { FollowButton } from '../buttons/follow-button'
import { Pressable } from '../pressable/pressable'
import { Portrait } from './portrait'
import styles from './user-row.module.css'

interface UserRowProps {
  user: UserProfile
  isFollowing: boolean
  /** Shown below the user name. */
  text?: ReactNode
  /** Uses a smaller font for the user name. */
  isSmall?: boolean
  onTap: () => void
  onFollow: () => void
}

/** Row with a user's picture and name, and a follow button unless it is the current user. */
export function UserRow({ user, isFollowing, text, isSmall, onTap, onFollow }: UserRowProps) {
  return (
    <div className={isSmall ? `${styles.row} ${styles.small}` : styles.row}>
      <Pressable className={styles.user} onClick={onTap}>
        <Portrait user={user} size={44} />
        <span className={styles.words}>
          <span className={styles.name} data-testid="followingUserCellUsername">
            @{user.username}
          </span>
          {text && (
            <span className={styles.text} data-testid="followingUserCellDescription">
              {text}
            </span>
          )}
        </span>
      </Pressable>
      {!user.isCurrentUser && (
        <FollowButton isFollowing={isFollowing} userName={user.username} onToggle={onFollow} />
      )}
    </div>
  )
}
