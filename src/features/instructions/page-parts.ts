import { splitByAvailability, type PartsAvailability } from '../../core/models/parts-availability'
import type { Box, PilePart } from '../../core/models/pile-part'
import type { InstructionsState } from './instructions-bloc'
import type { PagePartProgress } from './progress/records'

const noParts: PartsAvailability = { found: [], missing: [] }

/**
 * The parts that a page needs. Pieces count here that were taken out of their pile too: they still lie on the table.
 * While nobody knows what the user has, nothing is missing.
 */
export function partsOfPage({ pages, currentPageIndex, userParts }: InstructionsState): PartsAvailability {
  const page = pages[currentPageIndex]
  if (!page) return noParts
  return userParts ? splitByAvailability(page.parts, userParts) : { found: page.parts, missing: [] }
}

interface PieceBoxes {
  readonly boxes: readonly Box[]
  /** Of these, the pieces in the colours that the page shows: they are taken first. */
  readonly sameColour: readonly Box[]
}

/** Where the pieces lie in the user's photo: those for one part, or for the whole page. */
export function pieceBoxesOfPage(state: InstructionsState, partNumber?: string): PieceBoxes {
  const { scanPhoto, userParts } = state
  if (!scanPhoto || !userParts) return { boxes: [], sameColour: [] }
  const parts = partsOfPage(state).found.filter((part) => !partNumber || part.partNumber === partNumber)
  const colours = new Map(
    parts.map((part) => [
      part.partNumber,
      [part, ...(part.otherColours ?? [])].map(({ colorName }) => colorName),
    ]),
  )
  const pieces = userParts.filter(({ partNum }) => colours.has(partNum))
  const boxesOf = (chosen: readonly PilePart[]) => chosen.map(({ boundingBox }) => boundingBox)
  return {
    boxes: boxesOf(pieces),
    sameColour: boxesOf(pieces.filter(({ partNum, colorName }) => colours.get(partNum)!.includes(colorName))),
  }
}

/** All parts of the idea. Of the pieces that were taken out of the pockets, those are there that were taken for it. */
export function partsOfIdea({
  idea,
  userParts,
  progress,
  partsSource,
}: InstructionsState): PartsAvailability {
  if (!idea) return noParts
  if (!userParts) return { found: idea.parts, missing: [] }
  const pages = partsSource === 'multiscan' ? (progress?.pages ?? []) : []
  // The server tells of few that were taken, whatever for.
  const takenPieces = pages.flatMap(({ parts }) =>
    Object.entries(parts).flatMap(([partNum, { picked }]) => picked.map((partId) => ({ partId, partNum }))),
  )
  const takenIds = new Set(takenPieces.map(({ partId }) => partId))
  const availablePieces = userParts.filter(({ partId, isAvailable }) => isAvailable && !takenIds.has(partId))
  return splitByAvailability(idea.parts, [...takenPieces, ...availablePieces])
}

const noPartsTaken: Readonly<Record<string, PagePartProgress>> = {}

/** The user's pieces that were taken for the page, by the number of the part. */
export function takenOnPage({ progress, currentPageIndex }: InstructionsState) {
  return progress?.pages[currentPageIndex]?.parts ?? noPartsTaken
}

/** The pages don't tell what they take; the user picks it out of the pockets. */
export function isPickedManually({ partsSource, idea }: InstructionsState): boolean {
  return partsSource === 'multiscan' && idea?.hasPartMarkup === false
}
