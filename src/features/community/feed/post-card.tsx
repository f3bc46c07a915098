/*
 * Renders one post of the feed and sends its taps to the author's profile, the idea, the photo
 * page or the post menu. The card doesn't remove itself: when the feed's state lists its id in
 * `removingIds`, it only plays the exit animation, and the feed bloc drops the post from the list
 * after a fixed wait. Follow state is read from the `follows` object passed in, so it isn't tied
 * to the life of a single card.
 */
import { useEffect, useRef } from 'react'
import type { UserCraft } from '../../../core/models/user-craft'
import type { UserProfile } from '../../../core/models/user-profile'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import {
  type WithLoader,
  FollowButton,
  MenuButton,
  MotionToken,
  Portrait,
  prefersReducedMotion,
  Pressable,
} from '../../../design-system'
import type { Follows } from '../follows'
import type { Likes } from '../likes'
import { LikeablePhoto } from '../post/likeable-photo'
import { sharePost } from '../post/post-actions'
import { reportPost } from '../report/report-post'
import { useFollow } from '../use-like-and-follow'
import type { FeedBloc } from './feed-bloc'
import styles from './post-card.module.css'
import { openPostMenu } from './post-menu'

interface PostCardProps {
  post: UserCraft
  feed: FeedBloc
  likes: Likes
  follows: Follows
}

/** A post in the feed, with its author, photo, like button and idea. */
export function PostCard({ post, feed, likes, follows }: PostCardProps) {
  const navigator = useNavigator()
  const card = useRef<HTMLElement>(null)
  // The selector gives each card a boolean: with `removingIds` of ['a', 'b'], the card of post 'a'
  // gets true and that of 'c' gets false.
  useExitAnimation(
    card,
    useStateOf(feed, ({ removingIds }) => removingIds.includes(post.id)),
  )
  const { id, author, idea } = post
  const { services } = feed

  // A post can lack an author, so this does nothing then. The loaded profile is passed along with
  // the id.
  const openAuthor = () => {
    if (author)
      void navigator.push('/userProfileScreen', { source: 'media_feed', userId: author.id, user: author })
  }
  // Needs a post whose `idea.id` is set. Both ways in ensure this: the idea button is disabled
  // without an id, and the menu leaves the entry out.
  const openIdea = () => void navigator.push('/ideaDetail', { id: idea.id, source: 'media_feed', idea })
  // An `undefined` action matches no branch, so nothing happens. Only the report is awaited, which
  // keeps this promise pending until the report is finished.
  const openMenu = async (withLoader: WithLoader) => {
    const action = await openPostMenu(post)
    if (action === 'author') openAuthor()
    if (action === 'idea') openIdea()
    if (action === 'share') sharePost(services, post)
    if (action === 'report') await reportPost(services, post, withLoader)
  }

  return (
    <article ref={card} className={styles.card}>
      <header className={styles.author}>
        {author && (
          <Pressable className={styles.user} onClick={openAuthor}>
            <Portrait user={author} size={32} />
            <span className={styles.name} data-testid="mediafeed_photo_author_text">
              @{author.username}
            </span>
          </Pressable>
        )}
        {author && <FollowAuthor author={author} follows={follows} />}
        <MenuButton
          className={styles.menu}
          data-testid="mediafeedContextMenuButton"
          onPointerDown={() => services.abuseReports.preloadReasons()}
          onOpen={openMenu}
        />
      </header>
      <LikeablePhoto
        post={post}
        likes={likes}
        source="card"
        onTap={() => void navigator.push('/photoDetailedScreen', { id, post })}
      >
        <Pressable
          className={styles.idea}
          // A post whose idea was deleted keeps the idea's name, but not its id.
          disabled={!idea.id}
          data-testid="mediafeedItemIdeaText"
          onClick={openIdea}
        >
          {idea.name}
        </Pressable>
      </LikeablePhoto>
    </article>
  )
}

/**
 * Follow button, shown only if the user doesn't follow the author yet. It stays after a tap, so that the user
 * can undo it.
 */
function FollowAuthor({ author, follows }: { author: UserProfile; follows: Follows }) {
  const { isFollowing, toggle } = useFollow(follows, author, 'media_feed')
  // Looks for the key, not its value: after an unfollow the entry may be false, and the button
  // must still stay.
  const wasTapped = useStateOf(follows, ({ values }) => author.id in values)
  // Stands after both hooks, since React needs them to run on every render. An author loaded with
  // `isFollowing` true and no entry in `values` gets no button. Once there is an entry, the button
  // stays even if a reloaded post says `isFollowing` is true.
  if (author.isCurrentUser || (author.isFollowing && !wasTapped)) return null
  return (
    <FollowButton
      isOutlined
      isFollowing={isFollowing}
      userName={author.username}
      testId="mediafeed_photo_follow_button"
      onToggle={toggle}
    />
  )
}

/** Fades the card out, then collapses its space. */
function useExitAnimation(card: React.RefObject<HTMLElement | null>, isRemoving: boolean): void {
  useEffect(() => {
    const element = card.current
    // With reduced motion the card stays as it is until the feed bloc removes the post.
    if (!element || !isRemoving || prefersReducedMotion()) return
    // Also serves as the delay of the collapse, so both steps together take twice this time. That
    // must fit into the bloc's `removalMs` of 600, so at most 300 each, or the card disappears in
    // mid-animation.
    const { duration } = MotionToken.medium
    // Without `fill: 'forwards'` the card would become visible again while its space collapses.
    const fade = element.animate({ opacity: 0 }, { ...MotionToken.medium, fill: 'forwards' })
    // The height starts from measured pixels, because CSS can't animate from an automatic height.
    // Clipping in both keyframes hides the content that no longer fits as the card shrinks.
    const collapse = element.animate(
      { height: [`${element.offsetHeight}px`, '0'], overflow: ['clip', 'clip'], padding: '0' },
      { ...MotionToken.medium, delay: duration, fill: 'forwards' },
    )
    // Cancelling also lifts the filled end states, so a card that remains mounted after its id
    // leaves `removingIds` gets its normal look back.
    return () => {
      fade.cancel()
      collapse.cancel()
    }
  }, [card, isRemoving])
}
