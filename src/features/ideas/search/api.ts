import { cardWidthPx, previewUrlOf } from '../../../core/models/image'
import type { Api } from '../../../core/api/api'
import { type IdeaItem, toIdeaItem } from '../../../core/models/idea'
import { type ListPage, toListPage } from '../../../core/paged-list-bloc'
import { GetCatalogThemesFast, GetIdeasSearchCursorPockets } from './operations.generated'

export async function searchIdeas(
  api: Api,
  query: string,
  cursor: string,
  setsOnly: boolean,
): Promise<ListPage<IdeaItem>> {
  const { pom_set_search_cursor: results } = await api.request(GetIdeasSearchCursorPockets, {
    query,
    cursor,
    pageSize: 21,
    width: cardWidthPx,
    setsOnly,
  })
  return toListPage(results, (idea) => toIdeaItem(idea, { imageUrl: previewUrlOf(idea.media) }))
}

/** A theme of official sets. */
export interface CatalogTheme {
  readonly id: string
  readonly name: string
  readonly logoUrl: string
  readonly imageUrl: string
}

/** Returns only themes with a picture. */
export async function fetchCatalogThemes(api: Api): Promise<readonly CatalogTheme[]> {
  const { themes } = await api.request(GetCatalogThemesFast, { width: cardWidthPx })
  return (themes ?? []).flatMap(({ id, name, media }) =>
    media?.main_image
      ? { id, name: name ?? '', logoUrl: media.logo?.url ?? '', imageUrl: media.main_image.url ?? '' }
      : [],
  )
}
