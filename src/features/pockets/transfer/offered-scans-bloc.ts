import { ApiError } from '../../../core/api/api'
import { LoadedBloc } from '../../../core/loaded-bloc'
import type { PickServices } from '../../../core/services'
import { acceptScansImport, type OfferedScans, previewImportScans } from './api'

export type TransferServices = PickServices<'api' | 'events' | 'scans' | 'userParts'>

const noScans: OfferedScans = { scanCount: 0, partCount: 0, imageUrls: [] }

/** Scans that somebody hands over. There are none once they were taken back or accepted. */
export class OfferedScansBloc extends LoadedBloc<OfferedScans> {
  constructor(
    private readonly services: TransferServices,
    readonly exportId: string,
  ) {
    super(services.events, () =>
      previewImportScans(services.api, exportId).catch((error: ApiError) => {
        if (error.code === 'NOT_FOUND') return noScans
        throw error
      }),
    )
  }

  /** Else the camera has read something that has nothing to do with scans. */
  get isValidCode(): boolean {
    return /^[\da-f-]{36}$/i.test(this.exportId)
  }

  /** Whoever has offered them can't take them. */
  get isOwn(): boolean {
    return this.exportId in this.services.scans.state.exportGroups
  }

  /** Moves the scans to the user. If it throws, they may be accepted again. */
  async importAccepted(): Promise<void> {
    const { api, events, userParts } = this.services
    await acceptScansImport(api, this.exportId)
    userParts.workshopModeChanged('multiscan')
    events.send('PartsChanged', {})
  }
}
