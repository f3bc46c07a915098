import { failedStatus } from '../../core/api/api'
import { showToast, worked } from '../../design-system'
import { text } from '../../l10n'

/** For a change of bricks that shows at once. Gives whether it was saved; if not, the user learns why it has been taken back. */
export function saved(change: Promise<unknown>): Promise<boolean> {
  return worked(change, (error) => {
    const isGone = failedStatus(error) === 'gone'
    const t = text()
    showToast(t(isGone ? 'This pocket is no longer here' : 'Couldn’t save that. Nothing has changed'), {
      milliseconds: 4000,
    })
  })
}
