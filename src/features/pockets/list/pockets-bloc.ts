import type { ScanSummary } from '../../../core/models/scan-summary'
import type { PickServices } from '../../../core/services'
import { onChange, StateHolder } from '../../../core/state-holder'
import type { ExportServices } from '../export/export-sheet'
import { cancelScansExport, declareScansExport } from '../transfer/api'

/** Purpose for which the user picks pockets: a file with their part list, or a transfer to another user. */
type ExportType = 'file' | 'transfer'

interface PocketsState {
  /** Null unless the user is picking pockets. */
  readonly exportType: ExportType | null
  readonly pickedIds: readonly string[]
  /** Whether a transfer is being started or cancelled. */
  readonly isBusy: boolean
}

export type PocketsServices = ExportServices &
  PickServices<'api' | 'auth' | 'events' | 'status' | 'scans' | 'userParts'>

/**
 * State of the list of pockets: the user's selection and its purpose. The pockets themselves are in
 * `services.scans`.
 */
export class PocketsBloc extends StateHolder<PocketsState> {
  constructor(readonly services: PocketsServices) {
    super({ exportType: null, pickedIds: [], isBusy: false })
    const { scans, userParts } = services
    // Another phone of the user may have changed the pockets since they were loaded.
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

  /** The picked pockets in the order of picking. */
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

  /**
   * Offers the picked pockets to another user, and returns the id of the transfer. If it throws, the pockets
   * stay picked.
   */
  async transferRequested(): Promise<string> {
    const { api } = this.services
    const exportId = await this.#changeTransfer(() => declareScansExport(api, this.state.pickedIds))
    this.pickingEnded()
    return exportId
  }

  /**
   * Returns false if another user had already accepted the pockets, or another device had cancelled the
   * transfer.
   */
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
      // Reloads the user's bricks, because ideas can't use pockets in a pending transfer. This is also done
      // after an error: the server may have made the change although its response was lost.
      this.services.events.send('PartsChanged', {})
    }
  }
}
