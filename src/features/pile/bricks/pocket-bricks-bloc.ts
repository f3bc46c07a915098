import { ApiError } from '../../../core/api/api'
import type { Brick } from '../../../core/models/brick'
import type { ScanSummary } from '../../../core/models/scan-summary'
import type { ScansSummaryBloc } from '../../pockets'
import { type BrickServices, BricksPageBloc } from './bricks-page-bloc'

/**
 * State of a page with bricks from several pockets, such as all bricks of one part. Updates when one of the
 * pockets is deleted or gets another number.
 */
export class PocketBricksBloc extends BricksPageBloc {
  constructor(
    services: BrickServices,
    fetch: () => Promise<readonly Brick[]>,
    isIncluded: (brick: Brick) => boolean,
  ) {
    const { scans } = services
    super(
      services,
      async () => {
        const [bricks, pockets] = await Promise.all([fetch(), loadPockets(scans)])
        const pocketIds = new Set(pockets.map(({ id }) => id))
        return {
          scans: pocketsOf(bricks, pockets),
          bricks: bricks.filter(({ scanId }) => pocketIds.has(scanId)),
        }
      },
      isIncluded,
    )
    this.onClose(scans.on('ownScans', (pockets) => this.#updatePockets(pockets)))
  }

  #updatePockets(pockets: readonly ScanSummary[]): void {
    const { scans } = this.state
    const remainingScans = scans.flatMap(({ id }) => pockets.find((pocket) => pocket.id === id) ?? [])
    this.emit({ scans: sortByNumber(remainingScans) })
    if (remainingScans.length === scans.length) return
    const remainingIds = new Set(remainingScans.map(({ id }) => id))
    this.pile.retainBricks(({ scanId }) => remainingIds.has(scanId))
    this.updateShownBricks()
  }
}

/**
 * Loads the pockets again, because another phone may have added some. If that fails, the known ones remain.
 */
async function loadPockets(scans: ScansSummaryBloc): Promise<readonly ScanSummary[]> {
  await scans.load()
  const { status, ownScans } = scans.state
  if (status !== 'success' && ownScans.length === 0)
    throw new ApiError('The pockets could not be loaded', 'offline')
  return ownScans
}

function pocketsOf(bricks: readonly Brick[], pockets: readonly ScanSummary[]): readonly ScanSummary[] {
  const scanIds = new Set(bricks.map(({ scanId }) => scanId))
  return sortByNumber(pockets.filter(({ id }) => scanIds.has(id)))
}

const sortByNumber = (pockets: readonly ScanSummary[]) =>
  pockets.toSorted((a, b) => a.scanNumber - b.scanNumber)
