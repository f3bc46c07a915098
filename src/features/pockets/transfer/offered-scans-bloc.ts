import { ApiError, isServerReached } from '../../../core/api/api'
import { LoadedBloc } from '../../../core/loaded-bloc'
import type { PickServices } from '../../../core/services'
import { isIos, isIosHomeScreenApp } from '../../../platform/device'
import { acceptScansImport, type OfferedScans, previewImportScans } from './api'

export type TransferServices = PickServices<'api' | 'auth' | 'events' | 'scans' | 'userParts'>

const noScans: OfferedScans = { scanCount: 0, partCount: 0, imageUrls: [] }

/**
 * Pockets that another user offers. `scanCount` is 0 once they have been accepted or the transfer was
 * cancelled.
 */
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

  /** Whether the code has the format of a transfer's id. If not, the camera has read an unrelated QR code. */
  get isValidCode(): boolean {
    return /^[\da-f-]{36}$/i.test(this.exportId)
  }

  /** Whether these are the user's own pockets. Users can't accept pockets that they have offered. */
  get isOwn(): boolean {
    return this.exportId in this.services.scans.state.exportGroups
  }

  /**
   * Whether the app on the iPhone's home screen won't show the pockets. It has its own storage and, unless
   * the user has signed in, its own user. Links and the phone's camera open the browser.
   */
  get isOnlyForBrowser(): boolean {
    return isIos() && !isIosHomeScreenApp() && this.services.auth.state.isAnonymous
  }

  /** Accepts the pockets, which then belong to the signed-in user. Can be called again after an error. */
  async importAccepted(): Promise<void> {
    const { api, events, scans, userParts } = this.services
    try {
      await acceptScansImport(api, this.exportId)
    } catch (error) {
      // Reloads the pockets, because the server may have moved them before the connection was lost.
      if (!isServerReached(error)) events.send('PartsChanged', {})
      // The user may have offered the pockets on another phone, which `isOwn` doesn't know yet.
      else await scans.load()
      throw error
    }
    userParts.workshopModeChanged('multiscan')
    events.send('PartsChanged', {})
  }
}
