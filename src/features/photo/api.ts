import { type Api, ApiError, photoPlaceholder, type RequestOptions } from '../../core/api/api'
import type { PickServices } from '../../core/services'
import { cardWidthPx } from '../../core/models/image'
import { toUserCraft, type UserCraft } from '../../core/models/user-craft'
import { type AppConfig, webUrl } from '../../core/settings/app-config'
import { CraftByBuildableId, SaveUserCraft } from './operations.generated'

export interface PostedCraft {
  readonly craft: UserCraft
  /** Public URL of the post; null until it is approved, because only its author can see it before that. */
  readonly link: string | null
}

export function withLink(config: AppConfig, craft: UserCraft): PostedCraft {
  return { craft, link: craft.reviewStatus === 'APPROVED' ? webUrl(config, 'posts', craft.id) : null }
}

/** Returns the posted photo with its new review status, if `updatedPosts` contains it. */
export function withReviewStatus(
  config: AppConfig,
  posted: PostedCraft,
  updatedPosts: readonly UserCraft[],
): PostedCraft {
  const updated = updatedPosts.find(({ id }) => id === posted.craft.id)
  return updated ? withLink(config, { ...posted.craft, reviewStatus: updated.reviewStatus }) : posted
}

/**
 * Returns the photo that the user has posted of an idea, or null if there is none. `photoHash`: given to find
 * a certain photo instead of the newest.
 */
export async function fetchOwnPhoto(
  { api, config, events }: PickServices<'api' | 'config' | 'events'>,
  ideaId: string,
  photoHash?: string,
): Promise<PostedCraft | null> {
  const { user_buildable_craft: craft } = await api.request(CraftByBuildableId, {
    buildable_id: ideaId,
    ...(photoHash && { photo_hash: photoHash }),
    recreateAvatar: false,
    width: cardWidthPx,
  })
  if (!craft) return null
  const photo = toUserCraft(craft)
  // Lets `watchReviews` poll the photo until it is approved.
  events.send('CraftsUpdated', { posts: [photo] })
  return withLink(config, photo)
}

export async function saveUserCraft(
  api: Api,
  ideaId: string,
  photo: Blob,
  onUploadProgress: RequestOptions['onUploadProgress'],
): Promise<UserCraft> {
  const variables = {
    buildable_id: ideaId,
    image: photoPlaceholder,
    recreateAvatar: false,
    width: cardWidthPx,
  }
  const { save_pom_user_craft: result } = await api.request(SaveUserCraft, variables, {
    photo,
    onUploadProgress,
  })
  if (!result?.craft) throw new ApiError('The photo was not posted', 'refused')
  return toUserCraft(result.craft)
}
