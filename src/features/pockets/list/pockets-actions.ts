import type { ScanSummary } from '../../../core/models/scan-summary'
import { showToast, tryWithToast } from '../../../design-system'
import { getText } from '../../../l10n'
import { openExportSheet } from '../export/export-sheet'
import { openImportDialog } from '../transfer/import-dialog'
import { openCodeReader } from '../transfer/code-reader'
import { openTransferSheet } from '../transfer/transfer-sheet'
import type { PocketsBloc, PocketsServices } from './pockets-bloc'

/** Takes over what another phone shows the code of. */
export async function receivePockets(services: PocketsServices): Promise<void> {
  const code = await openCodeReader(services)
  if (code) await openImportDialog(services, code)
}

/** Does with the picked pockets what they were picked for. */
export async function exportOrTransfer(page: PocketsBloc): Promise<void> {
  const { picked, services } = page
  if (page.state.picking === 'file') {
    if (await openExportSheet(services, picked)) page.pickingEnded()
    return
  }
  const offer = page.transferRequested()
  if (await tryWithToast(offer)) await showTransfer(page, await offer, picked)
}

export async function showTransfer(
  { services }: PocketsBloc,
  exportId: string,
  pockets: readonly ScanSummary[],
): Promise<void> {
  if (await openTransferSheet(services, { exportId, pockets })) sayGone()
}

export async function cancelTransfer(page: PocketsBloc, exportId: string): Promise<void> {
  const wasOpen = page.transferCancelled(exportId)
  if ((await tryWithToast(wasOpen)) && !(await wasOpen)) sayGone()
}

function sayGone(): void {
  showToast(getText()('These scans have been transferred or taken back'))
}
