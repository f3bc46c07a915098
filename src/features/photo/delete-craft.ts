import { ApiError } from '../../core/api/api'
import type { PickServices } from '../../core/services'
import { DeleteUserCraft } from './operations.generated'

/** Deletes one of the user's photos. Also succeeds if another device has deleted it already. */
export async function deleteCraft(
  { api, events }: PickServices<'api' | 'events'>,
  id: string,
): Promise<void> {
  const { delete_pom_user_craft: result } = await api.request(
    DeleteUserCraft,
    { craft_id: id },
    { retryUnlessChanged: [id] },
  )
  if (typeof result?.deleted !== 'boolean')
    throw new ApiError('The server did not delete the photo', 'refused')
  events.send('CraftHidden', { id })
  events.send('UserCraftsChanged', { isDeleted: true })
}
