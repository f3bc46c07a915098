import { ApiError } from '../../../core/api/api'
import type { PilePart } from '../../../core/models/pile-part'
import type { ScansSummaryBloc } from '../../pockets'

/** The pockets in which some bricks lie, the lowest number first. Bricks that lie elsewhere are left out. */
export async function pocketsWith(scans: ScansSummaryBloc, parts: readonly PilePart[]) {
  if (scans.state.status !== 'success') await scans.load()
  if (scans.state.status !== 'success') throw new ApiError('The pockets are not known', 'offline')
  const places = new Set(parts.map(({ scanId }) => scanId))
  const pockets = scans.state.ownScans.filter(({ id }) => places.has(id))
  const known = new Set(pockets.map(({ id }) => id))
  return {
    scans: pockets.toSorted((one, other) => one.scanNumber - other.scanNumber),
    parts: parts.filter(({ scanId }) => known.has(scanId)),
  }
}
