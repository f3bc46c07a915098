import { loadStatusOf, isServerBusy } from '../../core/api/api'
import { showToast, tryWithToast } from '../../design-system'
import { getText } from '../../l10n'

/**
 * Waits until a change to some bricks is saved, and returns whether it was. If not, a toast tells the user
 * why the change was reverted.
 */
export function trySaveWithToast(change: Promise<unknown>): Promise<boolean> {
  return tryWithToast(change, (error) => {
    showToast(getText()(reasonOf(error)), { durationMs: 4000 })
  })
}

function reasonOf(error: unknown) {
  if (loadStatusOf(error) === 'gone') return 'This pocket is no longer here'
  // Only happens after the user has drawn or moved a box, because the server then recognises the brick in it.
  if (isServerBusy(error)) return 'Many people are scanning right now. Try again in a moment'
  return 'Couldn’t save that. Nothing has changed'
}
