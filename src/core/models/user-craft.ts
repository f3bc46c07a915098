import type { CraftReviewStatus, PomCraftBodyFragment } from '../api/types.generated'
import { type IdeaItem, toIdeaItem } from './idea'
import { imageUrlOf } from './image'
import { toUserProfile, type UserProfile } from './user-profile'

/** A post: the photo of something that a user has built. */
export interface UserCraft {
  readonly id: string
  readonly imageUrl: string
  readonly author: UserProfile | null
  readonly idea: IdeaItem
  readonly likeCount: number
  readonly isLiked: boolean
  readonly createdAt: Date
  readonly reviewStatus: CraftReviewStatus
}

export function toUserCraft(craft: PomCraftBodyFragment): UserCraft {
  return {
    id: craft.id,
    imageUrl: imageUrlOf(craft.media),
    author: craft.author && toUserProfile(craft.author),
    idea: toIdeaItem(craft.buildable),
    likeCount: craft.like_count ?? 0,
    isLiked: craft.is_liked ?? false,
    createdAt: new Date(craft.created_at),
    reviewStatus: craft.review_status ?? 'PENDING',
  }
}
