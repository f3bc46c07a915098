import { showToast } from '../../../design-system/toast/toast'
import { text } from '../../../l10n'
import type { TransferServices } from './offered-scans-bloc'

/** Shows what a link hands over, wherever the user is. */
export function followOffers(services: TransferServices): void {
  services.events.on('ScansOffered', ({ id }) => {
    import('./import-dialog')
      .then(({ openImportDialog }) => openImportDialog(services, id))
      .catch(() => showToast(text()('Something went wrong')))
  })
}
