import { cardWidth, type Picture, toPicture } from '../../core/models/image'
import type { Api, WhenOld } from '../../core/api/api'
import { toUserPartsInfo, type UserPartsInfo } from '../../core/models/user-parts-info'
import { UserPartsData } from './operations.generated'

export async function fetchUserPartsInfo(api: Api, whenOld: WhenOld | null = null): Promise<UserPartsInfo> {
  const { user_parts_data: parts } = await api.request(UserPartsData, { width: cardWidth }, { whenOld })
  return toUserPartsInfo(parts)
}

/** In pixels: it is looked at closely. */
const photoWidth = 2048

/** The photo of the user's pile. */
export async function fetchScanPhoto(api: Api, whenOld: WhenOld | null = null): Promise<Picture | null> {
  const { user_parts_data: data } = await api.request(UserPartsData, { width: photoWidth }, { whenOld })
  const photo = toPicture(data?.current_scan?.media?.main_image)
  return photo.imageUrl ? photo : null
}
