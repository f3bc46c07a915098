import { world, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import { badInput } from '../../graphql/errors'
import { pageOf, type PageArguments } from '../../graphql/paging'
import type { PocketsBuildableSize, SnBDataSource } from '../../schema.generated'
import { stockOf } from '../parts/stock'
import { favouriteIds } from './favourites'
import { recentlyBuiltIds } from './instructions'
import { isFeatured, likes } from './likes'
import { match, type Match } from './match'

/** What the feed shows. */
export interface FeedChoice {
  readonly source?: SnBDataSource | null
  /** The share of an idea's parts that the user must have, 0 to 1. */
  readonly threshold: number
  readonly size?: PocketsBuildableSize | null
  /** The id of a group; null and "" mean all ideas. */
  readonly group?: string | null
}

export interface FeedGroup {
  readonly id: string
  readonly value: string
  readonly selected: boolean
  readonly media: string
}

const fits: Record<PocketsBuildableSize, (parts: number) => boolean> = {
  SMALL: (parts) => parts < 75,
  MEDIUM: (parts) => parts >= 75 && parts <= 250,
  LARGE: (parts) => parts > 250,
}

export function readFeed(context: Context, choice: FeedChoice, page: PageArguments) {
  const matches = findMatches(context, choice)
  const isOfGroup = choice.group && choice.group !== 'all' ? ideasOfGroup(context, choice.group) : undefined
  const shown = isOfGroup ? matches.filter(({ idea }) => isOfGroup(idea)) : matches
  const { edges, ...rest } = pageOf(page, 'ideas', shown)
  return {
    ...rest,
    filtering: findGroups(context, matches, choice.group),
    edges: edges.map((found) => ({
      is_featured: isFeatured(found.idea),
      rating: share(found),
      node: { idea: found.idea, match: found },
    })),
  }
}

export function readGroups(context: Context, choice: FeedChoice): FeedGroup[] {
  return findGroups(context, findMatches(context, choice), choice.group)
}

/** What gives the most joy first: much to build, with little missing. */
function findMatches(context: Context, { source, threshold, size }: FeedChoice): Match[] {
  if (threshold < 0 || threshold > 1) throw badInput('The threshold is a share from 0 to 1')
  const stock = stockOf(context, source)
  const matches: Match[] = []
  for (const idea of world().ideas.values()) {
    if (idea.secret || (size && !fits[size](idea.partCount))) continue
    const found = match(idea, stock, source)
    if (share(found) >= threshold) matches.push(found)
  }
  return matches.sort(
    (a, b) => worth(b) - worth(a) || likes(b.idea) - likes(a.idea) || byTitle(a.idea, b.idea),
  )
}

/** An idea is worth the user's parts that it uses, and half as much for each tenth that is missing. */
function worth(match: Match): number {
  return match.count / 2 ** (10 * (1 - share(match)))
}

function share({ count, idea }: Match): number {
  return count / idea.partCount
}

function byTitle(a: Idea, b: Idea): number {
  return a.title < b.title ? -1 : 1
}

/** Only groups with something to show; the chosen one stays, so that it can be left again. */
function findGroups(
  context: Context,
  matches: readonly Match[],
  selected: string | null | undefined,
): FeedGroup[] {
  const shown = new Set(matches.map(({ idea }) => idea.id))
  const genres = new Set(matches.map(({ idea }) => idea.genre))
  const own = [
    { id: 'saved', value: 'Saved', ids: favouriteIds(context) },
    { id: 'recent', value: 'Recent', ids: recentlyBuiltIds(context) },
  ].flatMap(({ id, value, ids }) => {
    const newest = ids.find((idea) => shown.has(idea)) ?? (id === selected ? ids[0] : undefined)
    const picture = newest && world().ideas.get(newest)?.picture
    return picture ? [{ id, value, media: picture }] : []
  })
  const ofGenre = world()
    .ideaGroups.filter(({ id, genre }) => genres.has(genre) || id === selected)
    .map(({ id, genre, picture }) => ({ id, value: genre, media: picture }))
  return [...own, ...ofGenre].map((group) => ({ ...group, selected: group.id === selected }))
}

function ideasOfGroup(context: Context, group: string): (idea: Idea) => boolean {
  if (group === 'saved' || group === 'recent') {
    const ids = new Set(group === 'saved' ? favouriteIds(context) : recentlyBuiltIds(context))
    return ({ id }) => ids.has(id)
  }
  const genre = world().ideaGroups.find(({ id }) => id === group)?.genre
  return (idea) => idea.genre === genre
}
