import type { ScanSummary } from '../../../core/models/scan-summary'
import { onChange } from '../../../core/state-holder'
import type { PocketLabel } from '../../pockets'
import { fetchPile, updateScan } from '../api'
import { type BrickServices, BricksPageBloc } from '../bricks/bricks-page-bloc'

/** Holds the bricks of one scan. `scanId`: id of a pocket; undefined for the quick-play scan. */
export class PilePageBloc extends BricksPageBloc {
  constructor(
    services: BrickServices,
    readonly scanId: string | undefined,
  ) {
    super(
      services,
      async () => {
        const { scan, parts } = await fetchPile(services.api, scanId)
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
      services.events.on('ReviewClosed', ({ scanId, verifiedParts }) => {
        if (scanId !== this.state.scans[0]?.id) return
        this.#changeScan({ verifiedParts })
        this.updateShownBricks()
      }),
    )
  }

  /**
   * Changes number and name of the pocket. If they can't be saved, it restores the previous ones and throws.
   */
  async scanNameChanged({ number, name }: PocketLabel): Promise<void> {
    const [previousScan] = this.state.scans
    if (!previousScan) return
    this.#changeScan({ scanNumber: number, scanName: name })
    try {
      await updateScan(this.services.api, previousScan.id, { scanNumber: number, scanName: name })
    } catch (error) {
      this.#changeScan({ scanNumber: previousScan.scanNumber, scanName: previousScan.scanName })
      throw error
    }
    this.services.events.send('PartsChanged', {})
  }

  #changeScan(change: Partial<ScanSummary>): void {
    this.emit({ scans: this.state.scans.map((scan) => ({ ...scan, ...change })) })
  }
}
