import type { Api } from '../../../core/api/api'
import { type IdeaItem, toIdeaItem } from '../../../core/models/idea'
import { cardWidthPx } from '../../../core/models/image'
import { toUserCraft, type UserCraft } from '../../../core/models/user-craft'
import { toUserProfile, type UserProfile } from '../../../core/models/user-profile'
import { type ListPage, toListPage } from '../../../core/paged-list-bloc'
import {
  GetProfileCounts,
  GetPublicUserCrafts,
  GetPublicUserProfile,
  GetUserCrafts,
  PublicUserMocs,
} from './operations.generated'

const pageSize = 16

/**
 * Kind of content on a profile: photos of builds, solved puzzles, or the user's own ideas, which the server
 * calls `mocs`.
 */
export type ContentKind = 'photo' | 'puzzle' | 'idea'

export interface ContentCounter {
  readonly kind: ContentKind
  readonly count: number
  readonly hasUnviewed?: boolean
}

export interface ProfileCounts {
  readonly photos: number
  readonly puzzles: number
  readonly ideas: number
  readonly albums: number
  readonly hasNewPuzzles: boolean
}

/**
 * Finds a user by id or name. `user` is null if the account doesn't exist, or if either this user or the
 * signed-in one has blocked the other. `blockedName` is set only if it was the signed-in user who blocked.
 */
export async function fetchUser(
  api: Api,
  identity: { readonly userId?: string; readonly username?: string },
): Promise<{ readonly user: UserProfile | null; readonly blockedName: string | null }> {
  const { userId = '', username } = identity
  const { public_user, blocked_username: blockedName } = await api.request(GetPublicUserProfile, {
    userId,
    username,
    recreateAvatar: false,
  })
  return { user: public_user && toUserProfile(public_user), blockedName }
}

export async function fetchProfileCounts(api: Api, userId: string): Promise<ProfileCounts> {
  const response = await api.request(GetProfileCounts, { userId })
  const { public_user: user, rbr_puzzle_collections: albums } = response
  return {
    photos: user?.rbr_crafts?.totalCount ?? 0,
    ideas: user?.rbr_mocs?.totalCount ?? 0,
    puzzles: albums?.total_solved_puzzles ?? 0,
    albums: albums?.totalCount ?? 0,
    hasNewPuzzles: albums?.has_unviewed_cards ?? false,
  }
}

export async function fetchPhotos(api: Api, userId: string, cursor: string): Promise<ListPage<UserCraft>> {
  const variables = { userId, cursor, limit: pageSize, width: cardWidthPx, recreateAvatar: false }
  const { public_user } = await api.request(GetPublicUserCrafts, variables)
  return toListPage(public_user?.rbr_crafts, toUserCraft)
}

/** Includes photos that others can't see, because they are not approved yet or were hidden. */
export async function fetchOwnPhotos(api: Api, cursor: string): Promise<ListPage<UserCraft>> {
  const variables = { cursor, pageSize: 2 * pageSize, width: cardWidthPx, recreateAvatar: false }
  const { user } = await api.request(GetUserCrafts, variables)
  return toListPage(user?.rbr_crafts, toUserCraft)
}

export async function fetchIdeas(api: Api, userId: string, cursor: string): Promise<ListPage<IdeaItem>> {
  const variables = { userId, after: cursor, first: pageSize, width: cardWidthPx }
  const { public_user } = await api.request(PublicUserMocs, variables)
  return toListPage(public_user?.rbr_mocs, (idea) => toIdeaItem(idea, { kind: 'moc' }))
}
