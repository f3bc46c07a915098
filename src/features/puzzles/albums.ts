import { type Api, ApiError } from '../../core/api/api'
import { cardWidthPx } from '../../core/models/image'
import { type PuzzleCollection, toPuzzleCollection } from '../../core/models/puzzle'
import type { ListPage } from '../../core/paged-list-bloc'
import { GetPuzzleCollections, ViewPuzzleSolutions } from './operations.generated'

const pageSize = 16

/** Returns the albums of all decks in which the user has solved a puzzle. */
export async function fetchPuzzleAlbums(
  api: Api,
  userId: string,
  cursor: string,
): Promise<ListPage<PuzzleCollection>> {
  const variables = { userId, after: cursor, first: pageSize, width: cardWidthPx }
  const { rbr_puzzle_collections: albums } = await api.request(GetPuzzleCollections, variables)
  return {
    items: (albums?.collections ?? []).flatMap((album) => (album ? toPuzzleCollection(album) : [])),
    totalCount: albums?.totalCount ?? 0,
    hasNextPage: albums?.pageInfo.hasNextPage ?? false,
    nextPageKey: albums?.pageInfo.endCursor ?? '',
  }
}

/** Marks all solved puzzles of the user as viewed. */
export async function viewPuzzleSolutions(api: Api): Promise<void> {
  const { view_puzzle_solutions: result } = await api.request(ViewPuzzleSolutions, {})
  if (!result?.success) throw new ApiError('The solutions could not be marked as viewed', 'refused')
}
