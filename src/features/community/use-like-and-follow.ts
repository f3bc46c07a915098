import type { AnalyticsSource } from '../../core/analytics/source'
import type { UserCraft } from '../../core/models/user-craft'
import type { UserProfile } from '../../core/models/user-profile'
import { useOptimisticToggle } from '../../core/use-state-of'
import { showErrorToast, showToast } from '../../design-system'
import { useText } from '../../l10n'
import type { Follows } from './follows'
import { type LikeSource, type Likes, displayedLikeCount, type LikeTap } from './likes'

/** State of a post's like button, and the function for taps on it and double taps on the photo. */
export function useLike(likes: Likes, post: UserCraft, source: LikeSource) {
  const t = useText()
  const isLiked = useOptimisticToggle(likes, post.id, post.isLiked)
  const toggle = async (tap: LikeTap) => {
    const outcome = await likes.toggleLike(post, source, tap)
    if (outcome === 'gone') showToast(t('This photo is no longer here'))
    if (outcome === 'error') showErrorToast()
  }
  return { isLiked, count: displayedLikeCount(post, isLiked), toggle: (tap: LikeTap) => void toggle(tap) }
}

/** State and tap handler of the follow button for a user. */
export function useFollow(follows: Follows, user: UserProfile, source: AnalyticsSource) {
  const t = useText()
  const isFollowing = useOptimisticToggle(follows, user.id, user.isFollowing)
  const toggle = async () => {
    const outcome = await follows.toggleFollow(user, source)
    if (outcome === 'gone') showToast(t('Deleted account'))
    if (outcome === 'error') showErrorToast()
  }
  return { isFollowing, toggle: () => void toggle() }
}
