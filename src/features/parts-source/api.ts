import { cardWidth } from '../../core/models/image'
import type { Api } from '../../core/api/api'
import { toUserPartsInfo, type UserPartsInfo } from '../../core/models/user-parts-info'
import { UserPartsData } from './operations.generated'

export async function fetchUserPartsInfo(api: Api): Promise<UserPartsInfo> {
  const { user_parts_data: parts } = await api.request(UserPartsData, { width: cardWidth })
  return toUserPartsInfo(parts)
}
