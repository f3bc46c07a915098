import type { Api } from '../../core/api/api'
import { type IdeaItem, toIdeaItem } from '../../core/models/idea'
import { type ListPage, PagedListBloc, toListPage } from '../../core/paging'
import type { Use } from '../../core/services'
import { GetCatalogTheme, GetCollectionFeed } from './operations.generated'

/** In pixels: half a phone wide. */
const width = 300
const pageSize = 32

async function fetchOwnSets(api: Api, cursor: string): Promise<ListPage<IdeaItem>> {
  const { user } = await api.request(GetCollectionFeed, { cursor, limit: pageSize, width })
  // Who owns a set has all of its parts.
  return toListPage(user?.rbr_sets, (set) => toIdeaItem(set, { userPartCount: set.part_count ?? 0 }))
}

async function fetchThemeSets(api: Api, themeName: string, cursor: string): Promise<ListPage<IdeaItem>> {
  const { rbr_theme: theme } = await api.request(GetCatalogTheme, { themeName, cursor, pageSize, width })
  return toListPage(theme?.sets, (set) => toIdeaItem(set, { kind: 'legoSet' }))
}

/** The user's sets. One that is added or given away elsewhere comes or goes here too. */
export function ownSetsList({ api, events }: Use<'api' | 'events'>): PagedListBloc<IdeaItem> {
  const sets = new PagedListBloc({ load: (cursor) => fetchOwnSets(api, cursor), idOf, events })
  sets.onClose(events.on('PartsChanged', () => void sets.refresh(sets.state.items.length)))
  return sets
}

export function themeSetsList(
  { api, events }: Use<'api' | 'events'>,
  themeName: string,
): PagedListBloc<IdeaItem> {
  return new PagedListBloc({ load: (cursor) => fetchThemeSets(api, themeName, cursor), idOf, events })
}

const idOf = ({ id }: IdeaItem) => id
