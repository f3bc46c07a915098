import { type Api, ApiError } from '../../core/api/api'
import { Marks } from '../../core/marks'
import { ToggleCraftLike, ToggleFollowUser } from './operations.generated'

declare module '../../core/services' {
  interface AppServices {
    /** Photos that the user likes, by id. */
    readonly likes: Marks
    /** People whom the user follows, by id. */
    readonly follows: Marks
  }
}

export const likesOf = (api: Api) =>
  new Marks(async (id) => {
    const { toggle_pom_craft_like: answer } = await api.request(ToggleCraftLike, { craft_id: id })
    if (typeof answer?.liked !== 'boolean')
      throw new ApiError('The server did not say whether it is liked', 'refused')
    return answer.liked
  })

export const followsOf = (api: Api) =>
  new Marks(async (id) => {
    const { toggle_follow_user: answer } = await api.request(ToggleFollowUser, { userId: id })
    const isFollowing = answer?.user?.is_following
    if (typeof isFollowing !== 'boolean')
      throw new ApiError('The server did not say whether they are followed', 'refused')
    return isFollowing
  })
