import { cardWidth, type Picture, toPicture } from '../../core/models/image'
import type { Api } from '../../core/api/api'
import { toUserPartsInfo, type UserPartsInfo } from '../../core/models/user-parts-info'
import { UserPartsData } from './operations.generated'

export async function fetchUserPartsInfo(api: Api, mayBeOld = false): Promise<UserPartsInfo> {
  const { user_parts_data: parts } = await api.request(UserPartsData, { width: cardWidth }, { mayBeOld })
  return toUserPartsInfo(parts)
}

/** In pixels: it is looked at closely. */
const photoWidth = 2048

/** The photo of the user's pile. */
export async function fetchScanPhoto(api: Api, mayBeOld = false): Promise<Picture | null> {
  const { user_parts_data: data } = await api.request(UserPartsData, { width: photoWidth }, { mayBeOld })
  const photo = toPicture(data?.current_scan?.media?.main_image)
  return photo.imageUrl ? photo : null
}
