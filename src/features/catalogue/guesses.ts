import type { CatalogPart } from '../../core/models/catalog-part'
import type { Brick } from '../../core/models/brick'
import type { PartCategory } from './api'

/** Maximum number of guesses for several selected bricks. For a single brick, all guesses are shown. */
const maxGuesses = 12

/** Returns the numbers of the parts that the bricks may be: first the recognised ones, then similar ones. */
export function bestGuesses(bricks: readonly Brick[]): readonly string[] {
  const candidates = bricks.map(({ partNum, suggest }) => [partNum, ...suggest])
  const byRank = Array.from({ length: Math.max(0, ...candidates.map((list) => list.length)) }, (_, rank) =>
    candidates.flatMap((list) => list[rank] ?? []),
  )
  const guesses = [...new Set(byRank.flat())]
  return bricks.length > 1 ? guesses.slice(0, maxGuesses) : guesses
}

/** Returns the parts with these numbers, in the same order. Unknown numbers are left out. */
export function partsByNumber(
  categories: readonly PartCategory[],
  numbers: readonly string[],
): readonly CatalogPart[] {
  const parts = new Map(
    categories.flatMap((category) => category.parts.map((part) => [part.partNumber, part])),
  )
  return numbers.flatMap((number) => parts.get(number) ?? [])
}
