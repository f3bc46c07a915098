import { readData, stableId } from './data'
import { ideaId } from './ideas'

export interface Puzzle {
  readonly id: string
  /** Number of the puzzle among all puzzles, from 1. */
  readonly number: number
  readonly ideaId: string
  readonly rarity: { readonly name: string; readonly colour: string }
  /**
   * Pictures of the loose bricks on the back of the card. `inactive` is a pale version for puzzles that can't
   * be played yet.
   */
  readonly back: { readonly active: string; readonly inactive: string }
}

/** Four puzzles that belong together. The user collects the solved ones in this album. */
export interface Album {
  readonly name: string
  readonly puzzles: readonly Puzzle[]
}

interface PuzzlesFile {
  /** Colours as `#RRGGBB`, by the name of the rarity. */
  rarities: Record<string, string>
  decks: { name: string; puzzles: { idea: string; rarity: string }[] }[]
}

/** Returns the albums in the order in which they are played. */
export function readAlbums(): Album[] {
  const { rarities, decks: albums } = readData<PuzzlesFile>('puzzles.json')
  let number = 0
  return albums.map(({ name, puzzles }) => ({
    name,
    puzzles: puzzles.map(({ idea, rarity }) => ({
      id: stableId(`puzzle/${idea}`),
      number: ++number,
      ideaId: ideaId(idea),
      rarity: { name: rarity, colour: rarities[rarity]! },
      back: { active: `puzzles/${idea}.webp`, inactive: `puzzles/${idea}-pale.webp` },
    })),
  }))
}
