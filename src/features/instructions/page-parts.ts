import {
  splitByAvailability,
  type PartsAvailability,
  usableBricks,
} from '../../core/models/parts-availability'
import type { Box, Brick } from '../../core/models/brick'
import type { InstructionsState } from './instructions-bloc'
import { type PagePartProgress, pickedBricks } from './progress/records'

const noParts: PartsAvailability = { found: [], missing: [] }

/**
 * Returns the parts that the page needs. Bricks that the user has removed from the scan still count as found,
 * because they are at hand. Until the user's bricks are known, no part counts as missing.
 */
export function partsOfPage({ pages, currentPageIndex, userParts }: InstructionsState): PartsAvailability {
  const page = pages[currentPageIndex]
  if (!page) return noParts
  return userParts ? splitByAvailability(page.parts, userParts) : { found: page.parts, missing: [] }
}

interface BrickBoxes {
  readonly boxes: readonly Box[]
  /** Boxes of the bricks in the colours that the page shows. The user should take these first. */
  readonly sameColour: readonly Box[]
}

/** Returns where the bricks are in the user's photo, for one part or for the whole page. */
export function brickBoxesOfPage(state: InstructionsState, partNumber?: string): BrickBoxes {
  const { scanPhoto, userParts } = state
  if (!scanPhoto || !userParts) return { boxes: [], sameColour: [] }
  const parts = partsOfPage(state).found.filter((part) => !partNumber || part.partNumber === partNumber)
  const colours = new Map(
    parts.map((part) => [
      part.partNumber,
      [part, ...(part.otherColours ?? [])].map(({ colorName }) => colorName),
    ]),
  )
  const bricks = userParts.filter(({ partNum }) => colours.has(partNum))
  const boxesOf = (chosen: readonly Brick[]) => chosen.map(({ boundingBox }) => boundingBox)
  return {
    boxes: boxesOf(bricks),
    sameColour: boxesOf(bricks.filter(({ partNum, colorName }) => colours.get(partNum)!.includes(colorName))),
  }
}

/**
 * Splits the parts of the idea into found and missing ones. A brick that was taken out of a pocket counts as
 * found only if it was taken for this idea.
 */
export function partsOfIdea({
  idea,
  userParts,
  progress,
  partsSource,
}: InstructionsState): PartsAvailability {
  if (!idea) return noParts
  if (!userParts) return { found: idea.parts, missing: [] }
  const picked = partsSource === 'multiscan' ? pickedBricks(progress) : []
  return splitByAvailability(idea.parts, usableBricks(picked, userParts))
}

const noPartsTaken: Readonly<Record<string, PagePartProgress>> = {}

/** Returns the bricks that the user has taken for the current page, by part number. */
export function takenOnPage({ progress, currentPageIndex }: InstructionsState) {
  return progress?.pages[currentPageIndex]?.parts ?? noPartsTaken
}

/**
 * Whether the user picks the parts for each page from their pockets, because the instructions don't list
 * them.
 */
export function isPickedManually({ partsSource, idea }: InstructionsState): boolean {
  return partsSource === 'multiscan' && idea?.hasPartMarkup === false
}
