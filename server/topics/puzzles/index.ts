import { world } from '../../bricks/world'
import { paginateArray } from '../../graphql/paging'
import { findVisibleUser } from '../people/blocks'
import type { Topic } from '../topic'
import { lessonRoute, onboardingAssets } from './lesson'
import {
  findPuzzle,
  ideaOfPuzzle,
  isSolved,
  withSolutions,
  dealCards,
  type PuzzleWithSolution,
  hideColours,
} from './puzzle'
import { saveSolution } from './solution'

const cardWidth = 384

export const puzzles: Topic = {
  name: 'puzzles',
  migrations: [
    `create table solutions (
      user_id text not null references users on delete cascade,
      puzzle_id text not null,
      progress text not null,
      hints text,
      photo text,
      is_viewed integer not null,
      primary key (user_id, puzzle_id)
    ) strict, without rowid;`,
    'alter table solutions add column solved_at text;',
  ],
  photosSql: 'select photo from solutions where photo is not null',

  resolvers: {
    Query: {
      rbr_stavlin_puzzles_feed: async (_root, { data_source }, context) => {
        const { pictures, origin } = context
        const { deck, nextDeck, ...counts } = await dealCards(context, data_source)
        const withBack = async (card: PuzzleWithSolution) => {
          const { active, inactive } = card.puzzle.back
          const sized = await Promise.all(
            [active, inactive].map((path) => pictures.getSizedPicture(origin, path, cardWidth)),
          )
          return { puzzle: card, puzzle_back: { active_img: sized[0]!.url, inactive_img: sized[1]!.url } }
        }
        return { ...counts, puzzles: deck.map(withBack), next_page_puzzles: nextDeck.map(withBack) }
      },
      rbr_puzzle: (_root, { puzzle_id }, context) =>
        withSolutions(context, [findPuzzle(puzzle_id).puzzle])[0]!,
      puzzle: (_root, { id }, context) => withSolutions(context, [findPuzzle(id).puzzle])[0]!,
      rbr_puzzle_collection: (_root, { puzzle_id }, context) => {
        const { album } = findPuzzle(puzzle_id)
        return { name: album.name, puzzles: withSolutions(context, album.puzzles) }
      },
      rbr_puzzle_collections: (_root, { user_id, ...args }, context) => {
        const user = findVisibleUser(context, user_id, null) ?? ''
        const albums = world()
          .albums.map(({ name, puzzles }) => ({ name, puzzles: withSolutions(context, puzzles, user) }))
          .filter(({ puzzles }) => puzzles.some(isSolved))
        const solved = albums.flatMap(({ puzzles }) => puzzles.filter(isSolved))
        const { edges, ...page } = paginateArray(args, `albums/${user_id}`, albums)
        return {
          ...page,
          collections: edges,
          total_solved_puzzles: solved.length,
          has_unviewed_cards:
            user_id === context.userId && solved.some(({ solution }) => !solution!.is_viewed),
        }
      },
    },

    Mutation: {
      update_puzzle_solution: async (_root, changes, context) => {
        const { puzzle } = findPuzzle(changes.puzzle_id)
        await saveSolution(context, changes)
        return { puzzle: withSolutions(context, [puzzle])[0]! }
      },
      view_puzzle_solutions: (_root, _args, { db, userId }) => {
        db.run("update solutions set is_viewed = 1 where user_id = ? and progress = 'solved'", userId)
        return { success: true }
      },
    },

    POMPuzzle: {
      id: ({ puzzle }) => puzzle.id,
      number: ({ puzzle }) => puzzle.number,
      rarity: ({ puzzle }) => ({ name: puzzle.rarity.name, color: puzzle.rarity.colour }),
      solution: ({ solution }) => ({
        progress: solution?.progress ?? 'not_started',
        is_viewed: !!solution?.is_viewed,
        used_hints: solution?.hints ?? null,
        media: solution?.photo ?? null,
      }),
      buildable: ({ puzzle }) => ({ idea: hideColours(ideaOfPuzzle(puzzle)) }),
      onboarding_assets: ({ puzzle }, _args, { origin }) => onboardingAssets(origin, puzzle.id),
    },
  },
  routes: [lessonRoute],
}
