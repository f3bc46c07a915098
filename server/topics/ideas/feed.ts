import { world, type Genre, type Idea } from '../../bricks/world'
import type { Context } from '../../context'
import { responseTaskOf } from '../../graphql/response-size'
import { badInput } from '../../graphql/errors'
import { paginateArray, readPage, type Page, type PageArguments } from '../../graphql/paging'
import type { PocketsBuildableSize, SnBDataSource } from '../../schema.generated'
import { stockOf, type Stock } from '../parts/stock'
import { favourites } from './favourites'
import { tryFindIdea } from './find'
import { recentlyBuilt } from './instructions'
import { isFeatured, countLikes } from './likes'
import { matchIdea, partsOf, type IdeaMatch } from './match'

/** The ideas that the user wants to see in the feed. */
interface FeedQuery {
  readonly source?: SnBDataSource | null
  /** Minimum share of an idea's parts that the user must have, from 0 to 1. */
  readonly threshold: number
  readonly size?: PocketsBuildableSize | null
  /** Id of a group; null, "" and "all" mean all ideas. */
  readonly group?: string | null
}

interface FeedGroup {
  readonly id: string
  readonly value: string
  readonly selected: boolean
  readonly media: string
}

/** An idea counts as buildable if the user has at least this share of its parts. */
const minBuildableShare = 0.8

/** Ideas with fewer different parts come later in the feed, see `rankingScore`. */
const minPartKinds = 4

/**
 * Users with fewer bricks than this can only finish small ideas. `finishableFirst` moves those ideas to the
 * front.
 */
const minLargePileBricks = 100

const sizeFilters: Record<PocketsBuildableSize, (parts: number) => boolean> = {
  SMALL: (parts) => parts < 75,
  MEDIUM: (parts) => parts >= 75 && parts <= 250,
  LARGE: (parts) => parts > 250,
}

/**
 * Functions that read the ideas that the user has saved or built. The feed lists all of them, whatever the
 * other filters are.
 */
const ownIdeaReaders = { saved: favourites, recent: recentlyBuilt }

export async function readFeed(context: Context, filter: FeedQuery, page: PageArguments) {
  const stock = await stockOf(context, filter.source)
  const matches = findMatches(stock, filter)
  const { edges, ...rest } = isOwnGroup(filter.group)
    ? await readOwnPage(context, filter.group, page, (idea) => matchIdea(idea, stock, filter.source))
    : paginateArray(page, 'ideas', filterByGroup(matches, filter.group))
  return {
    ...rest,
    filtering: await findGroups(context, matches, filter.group),
    edges: edges.map((found) => ({
      is_featured: isFeatured(found.idea),
      rating: ownedShare(found),
      node: { idea: found.idea, match: found },
    })),
  }
}

export async function readGroups(context: Context, filter: FeedQuery): Promise<FeedGroup[]> {
  const stock = await stockOf(context, filter.source)
  return findGroups(context, findMatches(stock, filter), filter.group)
}

/**
 * Returns the ideas that match the filter. Large ones with few missing parts come first. If no idea is
 * buildable, those with the largest share of available parts come first.
 */
function findMatches(stock: Stock, { source, threshold, size }: FeedQuery): IdeaMatch[] {
  if (threshold < 0 || threshold > 1) throw badInput('The threshold is a share from 0 to 1')
  const matches: IdeaMatch[] = []
  for (const idea of world().ideas.values()) {
    if (idea.secret || (size && !sizeFilters[size](idea.partCount))) continue
    const found = matchIdea(idea, stock, source)
    if (ownedShare(found) >= threshold) matches.push(found)
  }
  const scoreOf = matches.some((found) => ownedShare(found) >= minBuildableShare) ? rankingScore : ownedShare
  matches.sort(
    (a, b) =>
      scoreOf(b) - scoreOf(a) ||
      b.count - a.count ||
      countLikes(b.idea) - countLikes(a.idea) ||
      compareTitles(a.idea, b.idea),
  )
  const bricks = [...stock.values()].reduce((sum, count) => sum + count, 0)
  return bricks < minLargePileBricks ? finishableFirst(matches) : matches
}

/** Moves the ideas that the user can finish to the front, alternating between genres. */
function finishableFirst(matches: readonly IdeaMatch[]): IdeaMatch[] {
  const roundOf = new Map<IdeaMatch, number>()
  const nextRoundOfGenre = new Map<Genre, number>()
  for (const found of matches.filter((one) => ownedShare(one) === 1)) {
    const round = nextRoundOfGenre.get(found.idea.genre) ?? 0
    roundOf.set(found, round)
    nextRoundOfGenre.set(found.idea.genre, round + 1)
  }
  const last = matches.length
  return matches.toSorted((a, b) => (roundOf.get(a) ?? last) - (roundOf.get(b) ?? last))
}

/**
 * Returns how many of the needed bricks the user has, halved for each tenth of them that is missing. Ideas
 * with few different parts only get half of this, so that they come first only if there is little else to
 * build.
 */
function rankingScore(match: IdeaMatch): number {
  const count = partsOf(match.idea).length < minPartKinds ? match.count / 2 : match.count
  return count / 2 ** (10 * (1 - ownedShare(match)))
}

function ownedShare({ count, idea }: IdeaMatch): number {
  return count / idea.partCount
}

function compareTitles(a: Idea, b: Idea): number {
  return a.title < b.title ? -1 : 1
}

/**
 * Returns the groups that the feed can be filtered by: saved ideas, recently built ones, and the genres of
 * `matches`. The selected genre is included even without matches, so that users can deselect it.
 */
async function findGroups(
  context: Context,
  matches: readonly IdeaMatch[],
  selected: string | null | undefined,
): Promise<FeedGroup[]> {
  const genres = new Set(matches.map(({ idea }) => idea.genre))
  const own = []
  for (const [id, value] of [
    ['saved', 'Saved'],
    ['recent', 'Recent'],
  ] as const) {
    const [newest] = await findOwnIdeas(context, id, 1)
    if (newest) own.push({ id, value, media: newest.idea.picture })
  }
  const ofGenre = world()
    .ideaGroups.filter(({ id, genre }) => genres.has(genre) || id === selected)
    .map(({ id, genre, picture }) => ({ id, value: genre, media: picture }))
  return [...own, ...ofGenre].map((group) => ({ ...group, selected: group.id === selected }))
}

function filterByGroup(
  matches: readonly IdeaMatch[],
  group: string | null | undefined,
): readonly IdeaMatch[] {
  if (!group || group === 'all') return matches
  const genre = world().ideaGroups.find(({ id }) => id === group)?.genre
  return matches.filter(({ idea }) => idea.genre === genre)
}

function isOwnGroup(group: string | null | undefined): group is keyof typeof ownIdeaReaders {
  return Object.hasOwn(ownIdeaReaders, group ?? '')
}

/**
 * Returns the saved or recently built ideas. Uses time slices, because each submitted idea needs its own
 * query and there may be thousands.
 */
async function findOwnIdeas(
  context: Context,
  group: keyof typeof ownIdeaReaders,
  limit = Infinity,
): Promise<{ idea: Idea; date: string }[]> {
  const task = responseTaskOf(context)
  const ideas = []
  for (const { id, date } of ownIdeaReaders[group](context)) {
    while (task.isSliceOver) await task.nextSlice()
    const idea = tryFindIdea(context, id)
    if (idea && !idea.secret) ideas.push({ idea, date })
    if (ideas.length === limit) break
  }
  return ideas
}

/**
 * The cursor contains the date and id of the last idea, not its index. With an index, the next page would
 * skip an idea after the user has removed one.
 */
async function readOwnPage(
  context: Context,
  group: keyof typeof ownIdeaReaders,
  args: PageArguments,
  toMatch: (idea: Idea) => IdeaMatch,
): Promise<Page<IdeaMatch>> {
  const ideas = await findOwnIdeas(context, group)
  const page = readPage(args, {
    name: `ideas/${group}`,
    count: () => ideas.length,
    read: (after, limit) => {
      const [date, id] = after ?? []
      const rest = after
        ? ideas.filter((own) => own.date < date! || (own.date === date && own.idea.id < id!))
        : ideas
      return rest.slice(0, limit)
    },
    positionOf: ({ idea, date }) => [date, idea.id],
  })
  return { ...page, edges: page.edges.map(({ idea }) => toMatch(idea)) }
}
