import { type Api, ApiError } from '../../core/api/api'
import { cardWidth } from '../../core/models/image'
import { toUserCraft, type UserCraft } from '../../core/models/user-craft'
import { toBase64 } from '../../platform/photo'
import { SaveUserCraft } from './operations.generated'

export async function saveUserCraft(api: Api, ideaId: string, photo: Blob): Promise<UserCraft> {
  const { save_pom_user_craft: answer } = await api.request(SaveUserCraft, {
    buildable_id: ideaId,
    image: await toBase64(photo),
    recreateAvatar: false,
    width: cardWidth,
  })
  if (!answer?.craft) throw new ApiError('The photo was not posted', 'refused')
  return toUserCraft(answer.craft)
}
