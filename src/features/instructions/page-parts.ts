import { findParts, type FoundParts } from '../../core/models/found-parts'
import type { Box, PilePart } from '../../core/models/pile-part'
import type { InstructionsState } from './instructions-bloc'
import type { PagePartProgress } from './progress/records'

const noParts: FoundParts = { found: [], missing: [] }

/**
 * The parts that a page needs. Pieces count here that were taken out of their pile too: they still lie on the table.
 * While nobody knows what the user has, nothing is missing.
 */
export function partsOfPage({ pages, currentPageIndex, userParts }: InstructionsState): FoundParts {
  const page = pages[currentPageIndex]
  if (!page) return noParts
  return userParts ? findParts(page.parts, userParts) : { found: page.parts, missing: [] }
}

export interface PiecePlaces {
  readonly boxes: readonly Box[]
  /** Of these, the pieces in the colours that the page shows: they are taken first. */
  readonly alike: readonly Box[]
}

/** Where the pieces lie in the user's photo: those for one part, or for the whole page. */
export function placesOfPage(state: InstructionsState, partNumber?: string): PiecePlaces {
  const { scanPhoto, userParts } = state
  if (!scanPhoto || !userParts) return { boxes: [], alike: [] }
  const parts = partsOfPage(state).found.filter((part) => !partNumber || part.partNumber === partNumber)
  const colours = new Map(parts.map((part) => [part.partNumber, part.colorName]))
  const pieces = userParts.filter(({ partNum }) => colours.has(partNum))
  const boxesOf = (chosen: readonly PilePart[]) => chosen.map(({ boundingBox }) => boundingBox)
  return {
    boxes: boxesOf(pieces),
    alike: boxesOf(pieces.filter(({ partNum, colorName }) => colorName === colours.get(partNum))),
  }
}

/** All parts of the idea; pieces that were taken out of their pile for something else are not there for it. */
export function partsOfIdea({ idea, userParts, progress }: InstructionsState): FoundParts {
  if (!idea) return noParts
  if (!userParts) return { found: idea.parts, missing: [] }
  const taken = progress?.pages.flatMap(({ parts }) => Object.values(parts).flatMap(({ picked }) => picked))
  const own = new Set(taken)
  return findParts(
    idea.parts,
    userParts.filter((piece) => piece.isAvailable || own.has(piece.partId)),
  )
}

const nothing: Readonly<Record<string, PagePartProgress>> = {}

/** The user's pieces that were taken for the page, by the number of the part. */
export function takenOnPage({ progress, currentPageIndex }: InstructionsState) {
  return progress?.pages[currentPageIndex]?.parts ?? nothing
}

/** The pages don't tell what they take; the user picks it out of the pockets. */
export function isPickedByUser({ partsSource, idea }: InstructionsState): boolean {
  return partsSource === 'multiscan' && idea?.hasPartMarkup === false
}
