import { cardWidthPx, type Picture, toPicture } from '../../core/models/image'
import type { Api, OnStale } from '../../core/api/api'
import { toUserPartsInfo, type UserPartsInfo } from '../../core/models/user-parts-info'
import { UserPartsData } from './operations.generated'

export async function fetchUserPartsInfo(api: Api, onStale: OnStale | null = null): Promise<UserPartsInfo> {
  const { user_parts_data: parts } = await api.request(UserPartsData, { width: cardWidthPx }, { onStale })
  return toUserPartsInfo(parts)
}

/** Large enough for zooming in. */
const photoWidthPx = 2048

/** Loads the photo of the user's quick-play scan. Returns null if there is none. */
export async function fetchScanPhoto(api: Api, onStale: OnStale | null = null): Promise<Picture | null> {
  const options = { onStale, dependsOnSource: 'CURRENT' } as const
  const { user_parts_data: data } = await api.request(UserPartsData, { width: photoWidthPx }, options)
  const photo = toPicture(data?.current_scan?.media?.main_image)
  return photo.imageUrl ? photo : null
}
