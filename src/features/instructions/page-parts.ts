import type { CatalogPart } from '../../core/models/catalog-part'
import { findParts, type FoundParts } from '../../core/models/found-parts'
import type { Box } from '../../core/models/pile-part'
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

/** Where the pieces lie in the user's photo: those for one part, or for the whole page. */
export function boxesOfPage(state: InstructionsState, partNumber?: string): readonly Box[] {
  const { scanPhoto, userParts } = state
  if (!scanPhoto || !userParts) return []
  const numbers = new Set(partNumber ? [partNumber] : partsOfPage(state).found.map((part) => part.partNumber))
  return userParts.filter(({ partNum }) => numbers.has(partNum)).map(({ boundingBox }) => boundingBox)
}

/** All parts of the idea; pieces that were taken out of their pile are not there for it. */
export function partsOfIdea({ idea, userParts }: InstructionsState): FoundParts {
  if (!idea) return noParts
  if (!userParts) return { found: idea.parts, missing: [] }
  return findParts(
    idea.parts,
    userParts.filter((piece) => piece.isAvailable),
  )
}

export function nameOf({ name, categoryName, size, partNumber }: CatalogPart): string {
  return name || `${categoryName} ${size}`.trim() || partNumber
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
