import type { Api } from '../../../core/api/api'
import { toUserCraft, type UserCraft } from '../../../core/models/user-craft'
import { type ListPage, toListPage } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { experiments } from '../../../core/settings/remote-config'
import { GetAuthorPhotosCount, GetMediaFeed, GetPublicUserCraft } from './operations.generated'

/** Width of photos that fill the screen. */
const photoWidthPx = 768
/** Number of the user's newest photos that are checked. The server returns no more at once. */
const checkedPhotoCount = 1000

/** Returns photos of what all users have built, newest first. */
export async function fetchFeed(
  { api, remoteConfig }: PickServices<'api' | 'remoteConfig'>,
  cursor: string,
  limit = 15,
): Promise<ListPage<UserCraft>> {
  const experiment = 'pom_media_feed_name_variation'
  const { media_feed: feed } = await api.request(GetMediaFeed, {
    ...(cursor && { cursor }),
    limit,
    config_name: remoteConfig.readExperimentVariation(experiment) || experiments[experiment][0],
    width: photoWidthPx,
    recreateAvatar: false,
  })
  return toListPage(feed, toUserCraft)
}

/** Returns null if the post doesn't exist or the user may not see it. */
export async function fetchPost(api: Api, id: string, width = photoWidthPx): Promise<UserCraft | null> {
  const variables = { craft_id: id, width, recreateAvatar: false }
  const { user_craft: post } = await api.request(GetPublicUserCraft, variables)
  return post && toUserCraft(post)
}

/** Returns how many of a user's photos are visible to others. */
export async function countPhotos(api: Api, userId: string, isOwn: boolean): Promise<number> {
  const variables = { userId, first: isOwn ? checkedPhotoCount : 0 }
  const photos = (await api.request(GetAuthorPhotosCount, variables)).public_user?.rbr_crafts
  const hiddenPhotos = photos?.edges.filter((photo) => photo?.review_status !== 'APPROVED') ?? []
  return (photos?.totalCount ?? 0) - hiddenPhotos.length
}
