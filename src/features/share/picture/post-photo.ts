import type { Api } from '../../../core/api/api'
import { toApiError } from '../../../core/api/to-api-error'
import { loadImageFile } from '../../../core/storage/image-cache'
import { GetPostPhoto } from './operations.generated'

/** Returns the photo in full size. Lists of posts contain only a small version. */
export async function fetchPostPhoto(api: Api, postId: string): Promise<Blob> {
  const { user_craft: post } = await api.request(GetPostPhoto, { craft_id: postId })
  return loadImageFile(post?.media?.main_image?.url ?? '').catch((error: unknown) => {
    throw toApiError(error)
  })
}
