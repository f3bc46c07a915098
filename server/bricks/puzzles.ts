import { readData, stableId } from './data'
import { ideaId } from './ideas'

export interface Puzzle {
  readonly id: string
  /** Counts through all decks, from 1. */
  readonly number: number
  readonly ideaId: string
  readonly rarity: { readonly name: string; readonly colour: string }
  /** The card's back shows the loose bricks: in colour while the puzzle can be played, pale before. */
  readonly back: { readonly active: string; readonly inactive: string }
}

/** The cards that lie on the table together; once solved they make up an album of this name. */
export interface Deck {
  readonly name: string
  readonly puzzles: readonly Puzzle[]
}

interface PuzzlesFile {
  /** `#RRGGBB` by name. */
  rarities: Record<string, string>
  decks: { name: string; puzzles: { idea: string; rarity: string }[] }[]
}

/** In the order in which they are played; everybody begins with the first. */
export function readDecks(): Deck[] {
  const { rarities, decks } = readData<PuzzlesFile>('puzzles.json')
  let number = 0
  return decks.map((deck) => ({
    name: deck.name,
    puzzles: deck.puzzles.map(({ idea, rarity }) => ({
      id: stableId(`puzzle/${idea}`),
      number: ++number,
      ideaId: ideaId(idea),
      rarity: { name: rarity, colour: rarities[rarity]! },
      back: { active: `puzzles/${idea}.webp`, inactive: `puzzles/${idea}-pale.webp` },
    })),
  }))
}
