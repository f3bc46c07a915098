import type { UserBaseBodyFragment } from '../api/types.generated'

export interface UserProfile {
  readonly id: string
  readonly username: string
  readonly countryCode: string
  readonly isCurrentUser: boolean
  /** Still has the name that the server has given. */
  readonly isDefaultUser: boolean
  readonly isAnonymous: boolean
  readonly isBlocked: boolean
  /** The signed-in user follows this one. */
  readonly isFollowing: boolean
  /** This user follows the signed-in one. */
  readonly isFollower: boolean
  /** Chosen by the user; empty when none was. */
  readonly pictureUrl: string
  /** Made by the server. */
  readonly avatarUrl: string
}

export function toUserProfile(user: UserBaseBodyFragment): UserProfile {
  return {
    id: user.id ?? '',
    username: user.username ?? '',
    countryCode: user.country_code ?? '',
    isCurrentUser: user.is_current_user ?? false,
    isDefaultUser: user.is_default_user ?? false,
    isAnonymous: user.is_anonymous ?? false,
    isBlocked: user.is_blocked ?? false,
    isFollowing: user.is_following ?? false,
    isFollower: user.is_follower ?? false,
    pictureUrl: user.profile_picture?.url ?? '',
    avatarUrl: user.avatar_image?.url ?? '',
  }
}
