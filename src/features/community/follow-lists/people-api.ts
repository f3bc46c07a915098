import type { Api } from '../../../core/api/api'
import { toUserProfile, type UserProfile } from '../../../core/models/user-profile'
import { type ListPage, toListPage } from '../../../core/paged-list-bloc'
import { GetUserFollowers, GetUserFollowings } from './operations.generated'

export type FollowListKind = 'followers' | 'followings'

/** Returns followers or followings, newest first. `limit: 0` returns only their total count. */
export async function fetchFollows(
  api: Api,
  kind: FollowListKind,
  userId: string,
  cursor = '',
  limit = 16,
): Promise<ListPage<UserProfile>> {
  const variables = { userId, cursor, limit, recreateAvatar: false }
  const list =
    kind === 'followers'
      ? (await api.request(GetUserFollowers, variables)).user_followers
      : (await api.request(GetUserFollowings, variables)).user_following
  return toListPage(list, ({ node }) => toUserProfile(node))
}
