import type { Api, OnStale } from '../../../core/api/api'
import { type IdeaItem, toIdeaItem } from '../../../core/models/idea'
import { cardWidthPx, imageUrlOf } from '../../../core/models/image'
import { dataSources, type ScanMode } from '../../../core/models/scan-mode'
import { toUserProfile } from '../../../core/models/user-profile'
import { type ListPage, toListPage } from '../../../core/paged-list-bloc'
import { type IdeasFilters, matchThresholds } from '../filters/filters'
import { GetRbrStavlinFeedFilters, RbrStavlinSnB } from '../operations.generated'

/** Group that the feed can be limited to: the user's saved or recent ideas, or a category such as animals. */
export interface IdeasGroup {
  readonly id: string
  readonly name: string
  readonly imageUrl: string
}

/** Determines which ideas the feed contains. */
export interface IdeasQuery extends IdeasFilters {
  /** Source of the bricks that the ideas are matched with; null if the user has no bricks. */
  readonly source: ScanMode | null
  /** null stands for all groups. */
  readonly groupId: string | null
}

export interface IdeasFeedPage extends ListPage<IdeaItem> {
  readonly groups: readonly IdeasGroup[]
}

export async function fetchIdeasFeed(
  api: Api,
  { source, groupId, matchFilter, size }: IdeasQuery,
  cursor: string,
  onStale: OnStale | null,
): Promise<IdeasFeedPage> {
  const variables = {
    page_size: 16,
    cursor,
    match_threshold: matchThresholds[matchFilter],
    ...(source && { data_source: dataSources[source] }),
    ...(groupId && { topic_id: groupId }),
    ...(size && { buildable_size: size }),
    width: cardWidthPx,
    recreateAvatar: false,
  }
  const { rbr_stavlin_snb: feed } = await api.request(RbrStavlinSnB, variables, { onStale })
  const page = toListPage(feed, ({ node, is_featured }) =>
    toIdeaItem(node, {
      userPartCount: node.user_parts?.user_part_count ?? 0,
      isFeatured: is_featured ?? false,
      author: node.__typename === 'POMMoc' && node.user ? toUserProfile(node.user) : null,
    }),
  )
  return { ...page, groups: toGroups(feed?.filtering) }
}

export async function fetchIdeasGroups(
  api: Api,
  { source, matchFilter, size }: Omit<IdeasQuery, 'groupId'>,
): Promise<readonly IdeasGroup[]> {
  const { rbr_stavlin_feed_filters: groups } = await api.request(GetRbrStavlinFeedFilters, {
    matchThreshold: matchThresholds[matchFilter],
    ...(source && { data_source: dataSources[source] }),
    ...(size && { buildableSize: size }),
    width: cardWidthPx,
  })
  return toGroups(groups)
}

type GroupResponse = {
  readonly id: string | null
  readonly value: string
  readonly media: Parameters<typeof imageUrlOf>[0]
}

function toGroups(groups: readonly (GroupResponse | null)[] | null | undefined): IdeasGroup[] {
  return (groups ?? []).flatMap((group) =>
    group?.id ? { id: group.id, name: group.value, imageUrl: imageUrlOf(group.media) } : [],
  )
}
