import type { CatalogPart } from '../../core/models/catalog-part'
import type { PilePart } from '../../core/models/pile-part'
import type { PartCategory } from './api'

/** With several bricks in hand. */
const maxGuesses = 12

/** What some bricks may be, the likeliest first: what they were taken for, then what else they look like. */
export function bestGuesses(bricks: readonly PilePart[]): readonly string[] {
  const candidates = bricks.map(({ partNum, suggest }) => [partNum, ...suggest])
  const byRank = Array.from({ length: Math.max(0, ...candidates.map((list) => list.length)) }, (_, rank) =>
    candidates.flatMap((list) => list[rank] ?? []),
  )
  const guesses = [...new Set(byRank.flat())]
  return bricks.length > 1 ? guesses.slice(0, maxGuesses) : guesses
}

/** Parts by their numbers, in that order; unknown numbers are left out. */
export function partsByNumber(
  categories: readonly PartCategory[],
  numbers: readonly string[],
): readonly CatalogPart[] {
  const parts = new Map(
    categories.flatMap((category) => category.parts.map((part) => [part.partNumber, part])),
  )
  return numbers.flatMap((number) => parts.get(number) ?? [])
}
