import { type Api, ApiError, loadStatusOf, type OnStale } from '../../../core/api/api'
import { type IdeaSet, type IdeaSummary, toIdeaSummary } from '../../../core/models/idea'
import { cardWidthPx } from '../../../core/models/image'
import { type Brick, toBricks } from '../../../core/models/brick'
import { dataSources, type ScanMode } from '../../../core/models/scan-mode'
import { toUserCraft, type UserCraft } from '../../../core/models/user-craft'
import { type ListPage, toListPage } from '../../../core/paged-list-bloc'
import type { PickServices } from '../../../core/services'
import {
  CraftsByBuildable,
  DeleteIdea,
  GetPocketIdea,
  GetPocketInstructionPage,
  GetUserPartsForIdea,
  ReportIdea,
  UpdatePoMUserSetCount,
} from './operations.generated'

declare module '../../../core/events' {
  interface AppEvents {
    /** Sent when the user has deleted or reported an idea, or when an idea no longer exists on the server. */
    IdeaHidden: { id: string }
  }
}

/** Width of images that fill the screen. */
const fullWidthPx = 1200

/** Returns a cached idea if the server is unreachable, unless `onStale` is null. */
export async function fetchIdea(
  api: Api,
  id: string,
  userPartCount: number | null = 0,
  onStale: OnStale | null = () => {},
): Promise<IdeaSummary> {
  const variables = { itemId: id, width: fullWidthPx }
  const { pom_buildable: idea } = await api.request(GetPocketIdea, variables, {
    onStale,
    isIndependentOfParts: true,
  })
  if (!idea || 'is_hidden' in idea) throw new ApiError('The idea does not exist', 'refused', 'NOT_FOUND')
  return toIdeaSummary(idea, userPartCount)
}

/** Returns 0 if the idea has no instructions. */
export async function countInstructionPages(
  api: Api,
  ideaId: string,
  onStale: OnStale | null,
): Promise<number> {
  const variables = { itemId: ideaId, first: 1, width: cardWidthPx }
  const response = await api.request(GetPocketInstructionPage, variables, {
    onStale,
    isIndependentOfParts: true,
  })
  return response.pom_buildable_instruction?.pages?.totalCount ?? 0
}

/** Returns photos of the finished idea by all users. */
export async function fetchIdeaPhotos(
  api: Api,
  ideaId: string,
  cursor: string,
  count = 20,
  onStale: OnStale | null = null,
): Promise<ListPage<UserCraft>> {
  const variables = {
    buildable_id: ideaId,
    first: count,
    ...(cursor && { after: cursor }),
    width: cardWidthPx,
    recreateAvatar: false,
  }
  const { crafts_by_buildable: photos } = await api.request(CraftsByBuildable, variables, {
    onStale,
    isIndependentOfParts: true,
  })
  return toListPage(photos, toUserCraft)
}

/** Returns the user's bricks that the idea needs, including those that they have removed from their scans. */
export async function fetchUserPartsForIdea(
  api: Api,
  ideaId: string,
  source: ScanMode,
  onStale: OnStale | null = null,
): Promise<readonly Brick[]> {
  const variables = { buildable_id: ideaId, data_source: dataSources[source], width: cardWidthPx }
  const { user_buildable_parts: match } = await api.request(GetUserPartsForIdea, variables, { onStale })
  return toBricks(match?.parts)
}

export async function saveSetCount(
  api: Api,
  { id, set }: { readonly id: string; readonly set: IdeaSet },
  count: number,
): Promise<void> {
  const { update_pom_user_set_count: response } = await api.request(
    UpdatePoMUserSetCount,
    { set_num: set.number, set_count: count },
    {
      retryUnlessChanged: [set.number],
      cachePatch: (response) => ({
        id,
        user_inventory_count: response.update_pom_user_set_count?.success ? count : undefined,
      }),
    },
  )
  if (!response?.success) throw new ApiError('The server rejected the number of sets', 'refused')
}

/**
 * Deletes an idea that the user has submitted. If it was already deleted on another device, this succeeds
 * too.
 */
export async function deleteIdea({ api, events }: PickServices<'api' | 'events'>, id: string): Promise<void> {
  await api
    .request(DeleteIdea, { buildable_id: id }, { retryUnlessChanged: [id] })
    .catch((error: unknown) => {
      if (loadStatusOf(error) !== 'gone') throw error
    })
  events.send('IdeaHidden', { id })
}

export async function reportIdea({ api }: PickServices<'api'>, id: string, reason: string): Promise<void> {
  const variables = { buildable_id: id, report_reason: reason }
  const { report_idea: response } = await api.request(ReportIdea, variables, { retryUnlessChanged: [id] })
  if (!response?.success) throw new ApiError('The server rejected the report', 'refused')
}
