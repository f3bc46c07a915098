import { failedStatus, isBusy } from '../../core/api/api'
import { showToast, worked } from '../../design-system'
import { text } from '../../l10n'

/** For a change of bricks that shows at once. Gives whether it was saved; if not, the user learns why it has been taken back. */
export function saved(change: Promise<unknown>): Promise<boolean> {
  return worked(change, (error) => {
    showToast(text()(reasonOf(error)), { milliseconds: 4000 })
  })
}

function reasonOf(error: unknown) {
  if (failedStatus(error) === 'gone') return 'This pocket is no longer here'
  // The server has to recognise what is in a new box.
  if (isBusy(error)) return 'Many are scanning just now. Try again in a moment'
  return 'Couldn’t save that. Nothing has changed'
}
