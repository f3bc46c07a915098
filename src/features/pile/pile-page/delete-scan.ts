import type { Navigator } from '../../../core/navigation/navigator'
import type { PickServices } from '../../../core/services'
import { openConfirmMenu, tryWithToast } from '../../../design-system'
import { getText } from '../../../l10n'

/** Asks for confirmation, then deletes a pocket or the quick-play scan, and closes its page. */
export async function deleteScan(
  navigator: Navigator,
  { scans }: PickServices<'scans'>,
  scanId: string,
  title: 'Delete pocket?' | 'Delete scan?',
): Promise<void> {
  const t = getText()
  const isConfirmed = await openConfirmMenu({
    title: t(title),
    text: t('All the parts will be lost'),
    confirmLabel: t('Delete'),
    actionTestId: 'pmScanDeleteAcceptBtn',
  })
  if (!isConfirmed) return
  navigator.pop()
  await tryWithToast(scans.scanDeleteRequested(scanId))
}
