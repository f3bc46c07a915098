import type { Api } from '../../../core/api/api'
import { type IdeaItem, toIdeaItem } from '../../../core/models/idea'
import type { ListPage } from '../../../core/paging'
import { GetCatalogThemesFast, GetIdeasSearchCursorPockets } from '../operations.generated'

/** Pixels, of pictures that come with an answer. */
const width = 327

export async function searchIdeas(
  api: Api,
  query: string,
  cursor: string,
  setsOnly: boolean,
): Promise<ListPage<IdeaItem>> {
  const { pom_set_search_cursor: found } = await api.request(GetIdeasSearchCursorPockets, {
    query,
    cursor,
    pageSize: 21,
    width,
    setsOnly,
  })
  return {
    items: (found?.edges ?? []).flatMap((idea) =>
      idea ? toIdeaItem(idea, { imageUrl: idea.media?.image_preview?.url ?? '' }) : [],
    ),
    totalCount: found?.totalCount ?? 0,
    hasNextPage: found?.pageInfo.hasNextPage ?? false,
    nextPageKey: found?.pageInfo.endCursor ?? '',
  }
}

/** A theme of official sets. */
export interface CatalogTheme {
  readonly id: string
  readonly name: string
  readonly logoUrl: string
  readonly imageUrl: string
}

/** Themes without a picture are left out. */
export async function fetchCatalogThemes(api: Api): Promise<readonly CatalogTheme[]> {
  const { themes } = await api.request(GetCatalogThemesFast, { width })
  return (themes ?? []).flatMap(({ id, name, media }) =>
    media?.main_image
      ? { id, name: name ?? '', logoUrl: media.logo?.url ?? '', imageUrl: media.main_image.url ?? '' }
      : [],
  )
}
