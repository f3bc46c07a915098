/*
 * Draws the feed screen: a header with a notifications button, above a pull-to-refresh list of
 * post cards. The list takes its items from `feed.posts`, a holder of its own, while the badge
 * reads `unviewedCount` from the state of `feed` itself. A pull reloads both through
 * `feed.refresh`.
 */
import { useCallback } from 'react'
import type { UserCraft } from '../../../core/models/user-craft'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { CountBadge, EmptyState, Icon, PagedList, Pressable, PullToRefresh } from '../../../design-system'
import { useText } from '../../../l10n'
import { soundFeedback } from '../../../platform/sound-feedback'
import type { Follows } from '../follows'
import type { Likes } from '../likes'
import type { FeedBloc } from './feed-bloc'
import styles from './feed-page.module.css'
import { PostCard } from './post-card'

interface FeedPageProps {
  feed: FeedBloc
  likes: Likes
  follows: Follows
}

/** The feed: photos of what all users have built, newest first. */
export function FeedPage({ feed, likes, follows }: FeedPageProps) {
  const t = useText()
  // Stays the same function until one of the three objects changes, so a render of the page alone
  // doesn't hand the list a new `children` prop.
  const renderPost = useCallback(
    (post: UserCraft) => <PostCard post={post} feed={feed} likes={likes} follows={follows} />,
    [feed, likes, follows],
  )
  const refresh = () => {
    soundFeedback.playHapticFeedback('mediumImpact')
    // The returned promise lets `PullToRefresh` know when both the posts and the count are done.
    return feed.refresh()
  }

  return (
    <div className={styles.page} data-testid="feedScreen">
      <header className={styles.bar}>
        <h1 className={styles.title}>{t('Feed')}</h1>
        <NewsButton feed={feed} />
      </header>
      <PullToRefresh onRefresh={refresh}>
        <PagedList
          list={feed.posts}
          itemHeight={486}
          empty={<EmptyState icon="planet-selected-l" text={t('Nothing here yet')} />}
        >
          {renderPost}
        </PagedList>
      </PullToRefresh>
    </div>
  )
}

function NewsButton({ feed }: { feed: FeedBloc }) {
  const t = useText()
  const navigator = useNavigator()
  // Selects just the number, because the same state also holds `removingIds`, which changes
  // whenever cards are removed.
  const count = useStateOf(feed, ({ unviewedCount }) => unviewedCount)
  // With a count of 3 the label ends in ": 3". With 0 the number is left out.
  return (
    <Pressable
      className={styles.news}
      aria-label={count ? `${t("What's new")}: ${count}` : t("What's new")}
      data-testid="mediafeedNotificationCenterIcon"
      onPointerDown={() => navigator.prefetch('/likeScreen')}
      onClick={() => void navigator.push('/likeScreen', {})}
    >
      <Icon name="like-ML" />
      <CountBadge count={count} className={styles.count} testId="mediafeedNotificationCenterCountText" />
    </Pressable>
  )
}
