import type { ScanSummary } from '../../../core/models/scan-summary'
import { showToast, tryWithToast } from '../../../design-system'
import { getText } from '../../../l10n'
import { openExportSheet } from '../export/export-sheet'
import { openImportDialog } from '../transfer/import-dialog'
import { openCodeReader } from '../transfer/code-reader'
import { openTransferSheet } from '../transfer/transfer-sheet'
import type { PocketsBloc, PocketsServices } from './pockets-bloc'

/** Lets the user scan another user's QR code, and accept the pockets that it offers. */
export async function receivePockets(services: PocketsServices): Promise<void> {
  const code = await openCodeReader(services)
  if (code) await openImportDialog(services, code)
}

/** Exports the picked pockets as a file, or starts a transfer to another user. */
export async function exportOrTransfer(page: PocketsBloc): Promise<void> {
  const { pickedPockets, services } = page
  if (page.state.exportType === 'file') {
    if (await openExportSheet(services, pickedPockets)) page.pickingEnded()
    // The export may have failed because another phone of the user has deleted one of the pockets.
    else void services.scans.load()
    return
  }
  const newTransfer = page.transferRequested()
  if (await tryWithToast(newTransfer)) await showTransfer(page, await newTransfer, pickedPockets)
}

export async function showTransfer(
  { services }: PocketsBloc,
  exportId: string,
  pockets: readonly ScanSummary[],
): Promise<void> {
  if (await openTransferSheet(services, { exportId, pockets })) showTransferGoneToast()
}

export async function cancelTransfer(page: PocketsBloc, exportId: string): Promise<void> {
  const cancellation = page.transferCancelled(exportId)
  if ((await tryWithToast(cancellation)) && !(await cancellation)) showTransferGoneToast()
}

function showTransferGoneToast(): void {
  showToast(getText()('These scans have been transferred or taken back'))
}
