import type { UserCraft } from '../../core/models/user-craft'
import type { FollowListKind } from './follow-lists/people-api'

export { FollowCountsBloc } from './follow-lists/follow-counts-bloc'
export type { FollowListKind } from './follow-lists/people-api'
export type { Follows } from './follows'
export { fetchLeaderboard, type Leaderboard, ownEntryOf } from './leaderboard/leaderboard'
export { LeaderboardPromoBloc } from './leaderboard/promo-bloc'
export { onPostsHidden } from './post/hidden-posts'
export { ReviewMark } from './post/review-mark'
export { useFollow, useLike } from './use-marks'

export interface PostArguments {
  id: string
  /** What the list knows that leads here: it is shown at once. */
  post?: UserCraft
}

export interface FollowListsArguments {
  userId: string
  username: string
  /** What is shown first. */
  kind: FollowListKind
}

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/feed': object
    '/photoDetailedScreen': PostArguments
    '/followingScreen': FollowListsArguments
    '/leaderboard': object
    '/likeScreen': object
    '/photoFullScreen': { imageUrl: string; name: string }
  }
}
