import type { Navigator } from '../../core/navigation/navigator'
import type { Use } from '../../core/services'
import { openConfirmMenu, worked } from '../../design-system'
import { text } from '../../l10n'

/** Asks first, then leaves the page of the scan or pocket, which is about to go. */
export async function deleteScan(
  navigator: Navigator,
  { scans }: Use<'scans'>,
  scanId: string,
  title: 'Delete pocket?' | 'Delete scan?',
): Promise<void> {
  const t = text()
  const isWanted = await openConfirmMenu({
    title: t(title),
    text: t('All the parts will be lost'),
    action: t('Delete'),
    actionTestId: 'pmScanDeleteAcceptBtn',
  })
  if (!isWanted) return
  navigator.pop()
  await worked(scans.scanDeleteRequested(scanId))
}
