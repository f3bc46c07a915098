import type { Api } from '../../core/api/api'
import { type IdeaItem, toIdeaItem } from '../../core/models/idea'
import { type ListPage, PagedListBloc, toListPage } from '../../core/paged-list-bloc'
import type { PickServices } from '../../core/services'
import { GetCatalogTheme, GetCollectionFeed } from './operations.generated'

/** Enough for a card that is half as wide as the screen. */
const imageWidthPx = 300
const pageSize = 32

async function fetchOwnSets(api: Api, cursor: string): Promise<ListPage<IdeaItem>> {
  const { user } = await api.request(GetCollectionFeed, { cursor, limit: pageSize, width: imageWidthPx })
  return toListPage(user?.rbr_sets, toSet)
}

async function fetchThemeSets(api: Api, themeName: string, cursor: string): Promise<ListPage<IdeaItem>> {
  const { rbr_theme: theme } = await api.request(GetCatalogTheme, {
    themeName,
    cursor,
    pageSize,
    width: imageWidthPx,
  })
  return toListPage(theme?.sets, toSet)
}

type SetResponse = Parameters<typeof toIdeaItem>[0] & { readonly user_inventory_count: number | null }

/** `userPartCount` is the number of all parts if the user owns the set, otherwise 0. */
const toSet = (set: SetResponse) =>
  toIdeaItem(set, { kind: 'legoSet', userPartCount: set.user_inventory_count ? (set.part_count ?? 0) : 0 })

type Services = PickServices<'api' | 'events'>

export const createOwnSetsList = (services: Services) =>
  createSetsList(services, (cursor) => fetchOwnSets(services.api, cursor))

export const createThemeSetsList = (services: Services, themeName: string) =>
  createSetsList(services, (cursor) => fetchThemeSets(services.api, themeName, cursor))

/** Creates a list that reloads when the user adds or removes a set on the set's own page. */
function createSetsList(
  { events }: Services,
  load: (cursor: string) => Promise<ListPage<IdeaItem>>,
): PagedListBloc<IdeaItem> {
  const sets = new PagedListBloc({ load, idOf: ({ id }) => id, events })
  sets.onClose(events.on('PartsChanged', () => void sets.refreshInPlace()))
  return sets
}
