import { loadStatusOf, isBusy } from '../../core/api/api'
import { showToast, tryWithToast } from '../../design-system'
import { getText } from '../../l10n'

/** For a change of bricks that shows at once. Gives whether it was saved; if not, the user learns why it has been taken back. */
export function trySaveWithToast(change: Promise<unknown>): Promise<boolean> {
  return tryWithToast(change, (error) => {
    showToast(getText()(reasonOf(error)), { durationMs: 4000 })
  })
}

function reasonOf(error: unknown) {
  if (loadStatusOf(error) === 'gone') return 'This pocket is no longer here'
  // The server has to recognise what is in a new box.
  if (isBusy(error)) return 'Many are scanning just now. Try again in a moment'
  return 'Couldn’t save that. Nothing has changed'
}
