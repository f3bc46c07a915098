import type { Ref } from 'react'
import type { UserProfile } from '../../../core/models/user-profile'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { Flag, Portrait, Pressable, PrimaryButton } from '../../../design-system'
import { useLanguage, useText } from '../../../l10n'
import { openSignIn } from '../../account'
import { type FollowListKind, useFollow } from '../../community'
import type { ProfileContentBloc } from './content-bloc'
import { shareProfile } from './profile-actions'
import type { ProfilePageBloc } from './profile-page-bloc'
import styles from './profile-header.module.css'

interface ProfileHeaderProps {
  page: ProfilePageBloc
  user: UserProfile
  content: ProfileContentBloc
  nameRef: Ref<HTMLHeadingElement>
}

/** Top of a profile, with picture, username, follower counts and buttons. */
export function ProfileHeader({ page, user, content, nameRef }: ProfileHeaderProps) {
  const t = useText()
  const navigator = useNavigator()
  const { username, countryCode, isCurrentUser } = user
  const edit = () => (user.isAnonymous ? openSignIn(page.services) : navigator.push('/profileEditScreen', {}))
  return (
    <header className={styles.header}>
      <div className={styles.overview}>
        <Portrait user={user} size={102} />
        <Counter user={user} content={content} kind="followers" />
        <Counter user={user} content={content} kind="followings" />
      </div>
      <h1 ref={nameRef} className={styles.name}>
        <span data-testid="userProfileUsernameText">@{username}</span>{' '}
        {countryCode && <Flag code={countryCode} size={23} />}
      </h1>
      <div className={styles.actions}>
        <PrimaryButton
          size="m"
          tone={isCurrentUser ? 'ink' : 'grey'}
          icon="share-m"
          className={styles.action}
          onClick={() => shareProfile(page, user)}
        >
          {t('Share')}
        </PrimaryButton>
        {isCurrentUser ? (
          <PrimaryButton
            size="m"
            tone="grey"
            icon="edit-m"
            className={styles.action}
            onClick={() => void edit()}
          >
            {t('Edit\u00a0profile')}
          </PrimaryButton>
        ) : (
          <FollowAction page={page} user={user} />
        )}
      </div>
    </header>
  )
}

function FollowAction({ page, user }: Pick<ProfileHeaderProps, 'page' | 'user'>) {
  const t = useText()
  const { isFollowing, toggle } = useFollow(page.services.follows, user, 'profile')
  return isFollowing ? (
    <PrimaryButton size="m" tone="grey" icon="checkmark-m" className={styles.action} onClick={toggle}>
      {t('Following')}
    </PrimaryButton>
  ) : (
    <PrimaryButton
      size="m"
      tone="pink"
      icon="follow-icon"
      iconAtEnd
      className={styles.action}
      onClick={toggle}
    >
      {user.isFollower ? t('Follow back') : t('Follow')}
    </PrimaryButton>
  )
}

interface CounterProps {
  user: UserProfile
  content: ProfileContentBloc
  kind: FollowListKind
}

function Counter({ user, content, kind }: CounterProps) {
  const t = useText()
  const language = useLanguage()
  const navigator = useNavigator()
  const count = useStateOf(content.followCounts, ({ data }) => data?.[kind])
  return (
    <Pressable
      className={styles.counter}
      onClick={() =>
        void navigator.push('/followingScreen', { userId: user.id, username: user.username, kind })
      }
    >
      <span className={styles.count} data-testid={testIds[kind]}>
        {/* An unknown count must not look like zero. */}
        {count?.toLocaleString(language) ?? '–'}
      </span>
      {t(`${kind}Caption`, { count: count ?? 0 })}
    </Pressable>
  )
}

const testIds: Record<FollowListKind, string> = {
  followers: 'userProfileFollowersCount',
  followings: 'userProfileFollowingsCount',
}
