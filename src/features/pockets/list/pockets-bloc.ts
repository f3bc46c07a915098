import type { ScanSummary } from '../../../core/models/scan-summary'
import type { PickServices } from '../../../core/services'
import { onChange, StateHolder } from '../../../core/state-holder'
import type { ExportServices } from '../export/export-sheet'
import { cancelScansExport, declareScansExport } from '../transfer/api'

/** What pockets are picked for. */
type ExportType = 'file' | 'transfer'

interface PocketsState {
  /** Null: a tap opens a pocket. */
  readonly exportType: ExportType | null
  readonly pickedIds: readonly string[]
  /** A transfer is being offered or taken back. */
  readonly isBusy: boolean
}

export type PocketsServices = ExportServices &
  PickServices<'api' | 'events' | 'status' | 'scans' | 'userParts'>

/** The shelf of pockets, and which of them go elsewhere. The pockets themselves are in `scans`. */
export class PocketsBloc extends StateHolder<PocketsState> {
  constructor(readonly services: PocketsServices) {
    super({ exportType: null, pickedIds: [], isBusy: false })
    const { scans, userParts } = services
    // A pocket may have gone elsewhere since.
    void scans.load()
    void userParts.checkOtherDevices()
    this.onClose(
      onChange(
        scans,
        ({ ownScans }) => ownScans.map(({ id }) => id),
        (ids) => this.emit({ pickedIds: this.state.pickedIds.filter((id) => ids.includes(id)) }),
      ),
    )
  }

  /** In the order in which they were picked. */
  get pickedPockets(): readonly ScanSummary[] {
    const { ownScans } = this.services.scans.state
    return this.state.pickedIds.flatMap((id) => ownScans.find((scan) => scan.id === id) ?? [])
  }

  pickingStarted(exportType: ExportType): void {
    this.emit({ exportType, pickedIds: [] })
  }

  pickingEnded(): void {
    this.emit({ exportType: null, pickedIds: [] })
  }

  scanToggled(id: string): void {
    const { pickedIds } = this.state
    this.emit({
      pickedIds: pickedIds.includes(id) ? pickedIds.filter((other) => other !== id) : [...pickedIds, id],
    })
  }

  /** Offers the picked pockets; gives the id of the transfer. When it throws, all is as before. */
  async transferRequested(): Promise<string> {
    const { api } = this.services
    const exportId = await this.#changeTransfer(() => declareScansExport(api, this.state.pickedIds))
    this.pickingEnded()
    return exportId
  }

  /** Gives false when somebody had accepted the pockets already. */
  transferCancelled(exportId: string): Promise<boolean> {
    const { api, scans } = this.services
    return this.#changeTransfer(async () => {
      const wasPending = await cancelScansExport(api, exportId)
      await scans.load()
      return wasPending
    })
  }

  async #changeTransfer<Result>(request: () => Promise<Result>): Promise<Result> {
    this.emit({ isBusy: true })
    try {
      return await request()
    } finally {
      this.emit({ isBusy: false })
      // Nobody builds from what is being handed over. When it failed, only the answer may have been lost.
      this.services.events.send('PartsChanged', {})
    }
  }
}
