import { showFailure } from '../../../design-system/toast/toast'
import type { TransferServices } from './offered-scans-bloc'

/** Shows what a link hands over, wherever the user is. */
export function followOffers(services: TransferServices): void {
  services.events.on('ScansOffered', ({ id }) => {
    import('./import-dialog')
      .then(({ openImportDialog }) => openImportDialog(services, id))
      .catch(() => showFailure())
  })
}
