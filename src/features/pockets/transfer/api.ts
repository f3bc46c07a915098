import { type Api, ApiError } from '../../../core/api/api'
import { cardWidthPx, previewUrlOf } from '../../../core/models/image'
import {
  AcceptImport,
  CancelScansExport,
  DeclareScansExport,
  GetPreviewID,
  PreviewImportScans,
} from '../operations.generated'

/** Pockets in a transfer, as the recipient sees them. */
export interface OfferedScans {
  readonly scanCount: number
  readonly partCount: number
  /** One URL per pocket; empty for a pocket without a picture. */
  readonly imageUrls: readonly string[]
}

/**
 * Offers the pockets to another user, and returns the id of the transfer. The pockets stay with the sender
 * until the transfer is accepted.
 */
export async function declareScansExport(api: Api, scanIds: readonly string[]): Promise<string> {
  const { declare_scans_export: transfer } = await api.request(DeclareScansExport, { scan_ids: [...scanIds] })
  if (!transfer?.export_id) throw new ApiError('The scans were not offered', 'refused')
  return transfer.export_id
}

/** Returns false if the transfer had already been accepted or cancelled. */
export async function cancelScansExport(api: Api, exportId: string): Promise<boolean> {
  const { cancel_scans_export: result } = await api.request(CancelScansExport, { export_id: exportId })
  return (result?.export_scan_count ?? 0) > 0
}

/**
 * Returns the id of a web page that shows the pockets. Unlike `exportId`, this id doesn't let others accept
 * them.
 */
export async function fetchExportPreviewId(api: Api, exportId: string): Promise<string> {
  const { preview_id: id } = await api.request(GetPreviewID, { export_id: exportId })
  if (!id) throw new ApiError('The transfer has no preview', 'refused')
  return id
}

export async function previewImportScans(api: Api, exportId: string): Promise<OfferedScans> {
  const { scans_export_preview: preview } = await api.request(PreviewImportScans, {
    export_id: exportId,
    width: cardWidthPx,
  })
  const scans = (preview ?? []).filter((scan) => scan !== null)
  if (!scans.length) throw new ApiError('The transfer contains no scans', 'refused')
  return {
    scanCount: scans.length,
    partCount: scans.reduce((sum, scan) => sum + (scan.total_parts ?? 0), 0),
    imageUrls: scans.map(({ media }) => previewUrlOf(media)),
  }
}

export async function acceptScansImport(api: Api, exportId: string): Promise<void> {
  const { accept_scans_import: result } = await api.request(
    AcceptImport,
    { export_id: exportId },
    { retryUnlessChanged: [exportId] },
  )
  if (!result?.success) throw new ApiError('The server did not transfer the scans', 'refused')
}
