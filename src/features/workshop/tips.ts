import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import type { UserPartsInfo } from '../../core/models/user-parts-info'
import { hasParts } from '../parts-source'

/** With fewer bricks there is hardly anything to build. */
const minBricksForIdeas = 10
/** Only users with fewer bricks and fewer pockets than this get a tip about the leaderboard. */
const largeCollection = { bricks: 500, pockets: 3 }

/** Returns the mode to suggest on the page of `mode`; null if there is none. */
export function nextMode(mode: ScanMode, data: UserPartsInfo): ScanMode | null {
  const [hasScan, hasSets, hasPockets] = scanModes.map((source) => hasParts(data, source))
  if (!hasScan || hasPockets) return null
  if (mode === 'single' && !hasSets) return 'collection'
  return mode === 'collection' && hasSets ? 'multiscan' : null
}

/** Returns which tip to show below the bricks of a mode; null if there is none. */
export function tipFor(mode: ScanMode, data: UserPartsInfo): 'ideas' | 'leaderboard' | null {
  if (!hasParts(data, mode)) return null
  if (mode === 'single') return data.single.brickCount >= minBricksForIdeas ? 'ideas' : null
  const { brickCount, itemCount } = data.multiscan
  const hasLargeCollection = brickCount >= largeCollection.bricks || itemCount >= largeCollection.pockets
  if (scanModes.every((source) => hasParts(data, source)))
    return mode === 'collection' || hasLargeCollection ? 'ideas' : null
  return mode === 'multiscan' && !hasLargeCollection ? 'leaderboard' : null
}
