import { ApiError } from '../../../core/api/api'
import type { PilePart } from '../../../core/models/pile-part'
import type { ScanSummary } from '../../../core/models/scan-summary'
import type { ScansSummaryBloc } from '../../pockets'
import { type PartServices, PartsPageBloc } from './parts-page-bloc'

/** Some bricks in all pockets where the user has them. What becomes of a pocket elsewhere shows here at once. */
export class PocketPartsBloc extends PartsPageBloc {
  constructor(
    services: PartServices,
    fetch: () => Promise<readonly PilePart[]>,
    belongs: (part: PilePart) => boolean,
  ) {
    const { scans } = services
    super(
      services,
      async () => {
        const parts = await fetch()
        const pockets = await loadedPockets(scans)
        const known = new Set(pockets.map(({ id }) => id))
        return { scans: pocketsOf(parts, pockets), parts: parts.filter(({ scanId }) => known.has(scanId)) }
      },
      belongs,
    )
    this.onClose(scans.on('ownScans', (pockets) => this.#pocketsChanged(pockets)))
  }

  #pocketsChanged(pockets: readonly ScanSummary[]): void {
    const { scans } = this.state
    const now = scans.flatMap(({ id }) => pockets.find((pocket) => pocket.id === id) ?? [])
    this.emit({ scans: sortByNumber(now) })
    if (now.length === scans.length) return
    const known = new Set(now.map(({ id }) => id))
    this.pile.retainParts(({ scanId }) => known.has(scanId))
    this.sortParts()
  }
}

async function loadedPockets(scans: ScansSummaryBloc): Promise<readonly ScanSummary[]> {
  if (scans.state.status !== 'success') await scans.load()
  if (scans.state.status !== 'success') throw new ApiError('The pockets are not known', 'offline')
  return scans.state.ownScans
}

function pocketsOf(parts: readonly PilePart[], pockets: readonly ScanSummary[]): readonly ScanSummary[] {
  const places = new Set(parts.map(({ scanId }) => scanId))
  return sortByNumber(pockets.filter(({ id }) => places.has(id)))
}

const sortByNumber = (pockets: readonly ScanSummary[]) =>
  pockets.toSorted((one, other) => one.scanNumber - other.scanNumber)
