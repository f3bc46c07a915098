import { useCallback } from 'react'
import type { UserCraft } from '../../../core/models/user-craft'
import type { UserProfile } from '../../../core/models/user-profile'
import { useNavigator } from '../../../core/navigation/navigator'
import {
  AppImage,
  EmptyState,
  Icon,
  PagedList,
  Portrait,
  Pressable,
  PrimaryButton,
  TopBar,
  UserRow,
} from '../../../design-system'
import { useText } from '../../../l10n'
import type { Follows } from '../follows'
import { useFollow } from '../use-like-and-follow'
import type { NewsBloc, NewsItem, NewsSection } from './news-bloc'
import styles from './news-page.module.css'

interface NewsPageProps {
  news: NewsBloc
  follows: Follows
}

/** Notifications about likes and new followers, grouped by date. */
export function NewsPage({ news, follows }: NewsPageProps) {
  const t = useText()
  const navigator = useNavigator()
  const renderItem = useCallback(
    ({ user, post }: NewsItem, index: number) => (
      <>
        <SectionTitle section={news.sectionStartingAt(index)} />
        <div className={styles.item}>
          {post ? <LikeRow user={user} post={post} /> : <FollowerRow user={user} follows={follows} />}
        </div>
      </>
    ),
    [news, follows],
  )
  const openIdeas = () => {
    navigator.popToFirst('ideas')
    navigator.selectTab('ideas')
  }
  return (
    <div className={styles.page} data-testid="notificationCenterScreen">
      <TopBar
        title={t("What's new")}
        onBack={() => navigator.pop()}
        backTestId="settingsBackButton"
        className={styles.bar}
      />
      <PagedList
        list={news}
        itemHeight={60}
        empty={
          <EmptyState
            icon="like-l"
            text={t('Nothing here yet')}
            action={
              <PrimaryButton size="s" onClick={openIdeas}>
                {t('Show friends what you’ve built!')}
              </PrimaryButton>
            }
            className={styles.empty}
          />
        }
      >
        {renderItem}
      </PagedList>
    </div>
  )
}

function SectionTitle({ section }: { section: NewsSection | null }) {
  const t = useText()
  const titles = {
    today: t('Today'),
    thisWeek: t('This week'),
    thisMonth: t('This month'),
    earlier: t('Earlier'),
  }
  if (!section) return null
  return (
    <h2 className={styles.sectionTitle} data-testid="activitiFeedLocalizedTitle">
      {titles[section]}
    </h2>
  )
}

function FollowerRow({ user, follows }: { user: UserProfile; follows: Follows }) {
  const t = useText()
  const navigator = useNavigator()
  const { isFollowing, toggle } = useFollow(follows, user, 'likes_list')
  return (
    <UserRow
      isSmall
      user={user}
      isFollowing={isFollowing}
      text={t('started following you')}
      onTap={() => void navigator.push('/userProfileScreen', { source: 'likes_list', userId: user.id, user })}
      onFollow={toggle}
    />
  )
}

function LikeRow({ user, post }: { user: UserProfile; post: UserCraft }) {
  const t = useText()
  const navigator = useNavigator()
  return (
    <div className={styles.like}>
      <Pressable
        className={styles.user}
        disabled={!user.username}
        // Analytics counts this as opening the profile from the feed, not from a notification.
        onClick={() =>
          void navigator.push('/userProfileScreen', { source: 'media_feed', userId: user.id, user })
        }
      >
        <span className={styles.portrait}>
          <Portrait user={user} size={44} />
          <span className={styles.heart}>
            <Icon name="liked-m" size={11} colour="var(--white)" />
          </span>
        </span>
        <span className={styles.text} data-testid="activityFeedLikeUsernameAndDescription">
          {user.username ? <span className={styles.name}>@{user.username}</span> : t('someone')}{' '}
          {t('liked your photo')}
        </span>
      </Pressable>
      <Pressable
        aria-label={post.idea.name}
        data-testid="activityFeedItemPhoto"
        onClick={() => void navigator.push('/photoDetailedScreen', { id: post.id, post })}
      >
        <AppImage src={post.imageUrl} alt="" width={44} height={44} fit="cover" className={styles.photo} />
      </Pressable>
    </div>
  )
}
