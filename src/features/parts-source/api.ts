import type { Api } from '../../core/api/api'
import { toUserPartsInfo, type UserPartsInfo } from '../../core/models/user-parts-info'
import { UserPartsData } from './operations.generated'

/** Pixels, of the pictures of scans and sets. */
const width = 327

export async function fetchUserPartsInfo(api: Api): Promise<UserPartsInfo> {
  const { user_parts_data: parts } = await api.request(UserPartsData, { width })
  return toUserPartsInfo(parts)
}
