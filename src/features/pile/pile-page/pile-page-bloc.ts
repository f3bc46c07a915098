import { isServerReached } from '../../../core/api/api'
import type { ScanSummary } from '../../../core/models/scan-summary'
import { createSerialQueue } from '../../../core/serial-queue'
import { onChange } from '../../../core/state-holder'
import { reloadOnceReconnected } from '../../parts-source'
import type { PocketLabel } from '../../pockets'
import { fetchPile, updateScan } from '../api'
import { type BrickServices, BricksPageBloc } from '../bricks/bricks-page-bloc'

/** Holds the bricks of one scan. `scanId`: id of a pocket; undefined for the quick-play scan. */
export class PilePageBloc extends BricksPageBloc {
  readonly #enqueueLabel = createSerialQueue()
  readonly #latestLabel = this.createLatestGuard()
  /** Number and name that the server has saved. The page may already show newer ones. */
  #savedLabel: Partial<ScanSummary> = {}

  constructor(
    services: BrickServices,
    readonly scanId: string | undefined,
  ) {
    super(
      services,
      async () => {
        const { scan, parts } = await fetchPile(services.api, scanId)
        this.#savedLabel = { scanNumber: scan.scanNumber, scanName: scan.scanName }
        return { scans: [scan], bricks: parts }
      },
      (brick) => brick.scanId === this.state.scans[0]?.id,
    )
    this.onClose(
      onChange(
        services.scans,
        ({ ownScans }) => ownScans.some(({ id }) => id === scanId),
        // Reloads the page after another phone has deleted the pocket or started to transfer it to another
        // user.
        (exists) => exists || void this.load(),
      ),
      // Another phone has made a new quick-play scan. The review, opened from this page, would show that one.
      services.events.on('PileMovedToPocket', () => scanId || void this.load()),
      services.events.on('ReviewClosed', ({ scanId, verifiedParts }) => {
        if (scanId !== this.state.scans[0]?.id) return
        this.#changeScan({ verifiedParts })
        this.updateShownBricks()
      }),
    )
  }

  /** Changes number and name of the pocket. If they can't be saved, it restores the saved ones and throws. */
  async scanNameChanged({ number, name }: PocketLabel): Promise<void> {
    const { api, events } = this.services
    const [scan] = this.state.scans
    if (!scan) return
    const isLatest = this.#latestLabel()
    const label = { scanNumber: number, scanName: name }
    this.#changeScan(label)
    try {
      await this.#enqueueLabel(() => updateScan(api, scan.id, label))
      this.#savedLabel = label
      if (isLatest()) this.#changeScan(label)
    } catch (error) {
      if (isLatest()) this.#changeScan(this.#savedLabel)
      if (!isServerReached(error)) reloadOnceReconnected(events)
      throw error
    }
    events.send('PartsChanged', {})
  }

  #changeScan(change: Partial<ScanSummary>): void {
    this.emit({ scans: this.state.scans.map((scan) => ({ ...scan, ...change })) })
  }
}
