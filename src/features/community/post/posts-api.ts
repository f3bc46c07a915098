import type { Api } from '../../../core/api/api'
import { toUserCraft, type UserCraft } from '../../../core/models/user-craft'
import { type ListPage, toListPage } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import { experiments } from '../../../core/settings/remote-config'
import { GetAuthorPhotosCount, GetMediaFeed, GetPublicUserCraft } from './operations.generated'

/** Pixels, of photos that fill the screen's width. */
const photoWidthPx = 768
/** More than anybody has. */
const maxPhotos = 9999

/** What others have built, the newest first. */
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

/** null: there is no such post, or none that this user may see. */
export async function fetchPost(api: Api, id: string, width = photoWidthPx): Promise<UserCraft | null> {
  const variables = { craft_id: id, width, recreateAvatar: false }
  const { user_craft: post } = await api.request(GetPublicUserCraft, variables)
  return post && toUserCraft(post)
}

/** How many photos of a user others can see. */
export async function countPhotos(api: Api, userId: string, isOwn: boolean): Promise<number> {
  const variables = { userId, first: isOwn ? maxPhotos : 0 }
  const photos = (await api.request(GetAuthorPhotosCount, variables)).public_user?.rbr_crafts
  if (!isOwn) return photos?.totalCount ?? 0
  return photos?.edges.filter((photo) => photo?.review_status === 'APPROVED').length ?? 0
}
