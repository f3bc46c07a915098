import { type Api, ApiError } from '../../core/api/api'
import { cardWidth } from '../../core/models/image'
import { type PuzzleCollection, toPuzzleCollection } from '../../core/models/puzzle'
import type { ListPage } from '../../core/paged-list-bloc'
import { GetPuzzleCollections, ViewPuzzleSolutions } from './operations.generated'

const pageSize = 16

/** The decks of which a user has solved something, with all their puzzles. */
export async function fetchPuzzleAlbums(
  api: Api,
  userId: string,
  cursor: string,
): Promise<ListPage<PuzzleCollection>> {
  const variables = { userId, after: cursor, first: pageSize, width: cardWidth }
  const { rbr_puzzle_collections: albums } = await api.request(GetPuzzleCollections, variables)
  return {
    items: (albums?.collections ?? []).flatMap((album) => (album ? toPuzzleCollection(album) : [])),
    totalCount: albums?.totalCount ?? 0,
    hasNextPage: albums?.pageInfo.hasNextPage ?? false,
    nextPageKey: albums?.pageInfo.endCursor ?? '',
  }
}

/** None of the user's solved puzzles is news any more. */
export async function viewPuzzleSolutions(api: Api): Promise<void> {
  const { view_puzzle_solutions: result } = await api.request(ViewPuzzleSolutions, {})
  if (!result?.success) throw new ApiError('The solutions could not be marked as viewed', 'refused')
}
