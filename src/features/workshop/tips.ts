import { type ScanMode, scanModes } from '../../core/models/scan-mode'
import type { UserPartsInfo } from '../../core/models/user-parts-info'
import { hasParts } from '../parts-source'

/** Fewer bricks make next to nothing. */
const minBricksForIdeas = 10
/** A stash that is worth a look at the ideas. */
const largeCollection = { bricks: 500, pockets: 3 }

/** The next way to build, for somebody who has come as far as `way`. */
export function nextMode(mode: ScanMode, data: UserPartsInfo): ScanMode | null {
  const [single, collection, multiscan] = scanModes.map((mode) => hasParts(data, mode))
  if (!single || multiscan) return null
  if (mode === 'single' && !collection) return 'collection'
  return mode === 'collection' && collection ? 'multiscan' : null
}

/** What stands below the parts of a way: on to the ideas, or who else is collecting. */
export function tipFor(mode: ScanMode, data: UserPartsInfo): 'ideas' | 'leaderboard' | null {
  if (!hasParts(data, mode)) return null
  if (mode === 'single') return data.single.brickCount >= minBricksForIdeas ? 'ideas' : null
  const { brickCount, itemCount } = data.multiscan
  const hasLargeCollection = brickCount >= largeCollection.bricks || itemCount >= largeCollection.pockets
  if (scanModes.every((mode) => hasParts(data, mode)))
    return mode === 'collection' || hasLargeCollection ? 'ideas' : null
  return mode === 'multiscan' && !hasLargeCollection ? 'leaderboard' : null
}
