import { ApiError } from '../../../core/api/api'
import { LoadedBloc } from '../../../core/loaded-bloc'
import type { PickServices } from '../../../core/services'
import { acceptScansImport, type OfferedScans, previewImportScans } from './api'

export type TransferServices = PickServices<'api' | 'events' | 'scans' | 'userParts'>

const nothing: OfferedScans = { scanCount: 0, partCount: 0, imageUrls: [] }

/** Scans that somebody hands over. There are none once they were taken back or accepted. */
export class OfferedScansBloc extends LoadedBloc<OfferedScans> {
  constructor(
    private readonly services: TransferServices,
    readonly exportId: string,
  ) {
    super(services.events, () =>
      previewImportScans(services.api, exportId).catch((error: ApiError) => {
        if (error.code === 'NOT_FOUND') return nothing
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

  /** The scans are the user's own from then on. When it throws they stay where they are, and it can be tried again. */
  async importAccepted(): Promise<void> {
    const { api, events, userParts } = this.services
    const accept = () => acceptScansImport(api, this.exportId)
    // Without an answer they may have come all the same; asked again, the server says so.
    await accept().catch((error: unknown) => {
      if (error instanceof ApiError && error.kind === 'refused') throw error
      return accept()
    })
    userParts.workshopModeChanged('multiscan')
    events.send('PartsChanged', {})
  }
}
