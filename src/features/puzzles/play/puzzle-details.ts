import type { PomPuzzleFullFragment } from '../../../core/api/types.generated'
import { imageUrlOf } from '../../../core/models/image'
import { type PuzzleItem, toPuzzleItem } from '../../../core/models/puzzle'

interface PuzzlePart {
  readonly partNumber: string
  readonly imageUrl: string
  readonly name: string
  readonly quantity: number
}

/** A puzzle with everything needed to play it. */
export interface PuzzleDetails {
  readonly item: PuzzleItem
  /** All parts of the puzzle, which the user has to find in the pile. */
  readonly parts: readonly PuzzlePart[]
  /** The bricks of each instruction page, in build order. */
  readonly pages: readonly (readonly PuzzlePart[])[]
  /** The hints that the user has opened, as JSON text. `clientHintsText` creates it. */
  readonly usedHints: string
}

export function toPuzzleDetails(puzzle: PomPuzzleFullFragment): PuzzleDetails {
  const edges = puzzle.buildable.instruction?.pages?.edges ?? []
  const pages = edges.map((edge) =>
    (edge?.node?.parts ?? []).flatMap((part): PuzzlePart[] =>
      part
        ? [
            {
              partNumber: part.part_num,
              imageUrl: imageUrlOf(part.media),
              name: part.name ?? '',
              quantity: part.quantity ?? 0,
            },
          ]
        : [],
    ),
  )
  return {
    item: toPuzzleItem(puzzle),
    parts: mergeByPartNumber(pages.flat()),
    pages: pages.filter((parts) => parts.length).map(toSingleBricks),
    usedHints: puzzle.solution?.used_hints ?? '',
  }
}

function mergeByPartNumber(parts: readonly PuzzlePart[]): readonly PuzzlePart[] {
  const merged = new Map<string, PuzzlePart>()
  for (const part of parts) {
    const existing = merged.get(part.partNumber)
    merged.set(
      part.partNumber,
      existing ? { ...existing, quantity: existing.quantity + part.quantity } : part,
    )
  }
  return [...merged.values()]
}

/**
 * Lists each brick separately. Parts with an even quantity come first, then the others by descending
 * quantity.
 */
function toSingleBricks(parts: readonly PuzzlePart[]): readonly PuzzlePart[] {
  const isEven = ({ quantity }: PuzzlePart) => quantity % 2 === 0
  const odd = parts.filter((part) => !isEven(part)).toSorted((a, b) => b.quantity - a.quantity)
  return [...parts.filter(isEven), ...odd].flatMap((part) =>
    Array.from({ length: part.quantity }, () => ({ ...part, quantity: 1 })),
  )
}
