import { cardWidthPx } from '../../core/models/image'
import { type Api, ApiError, type OnStale } from '../../core/api/api'
import { type ScanSummary, toScanSummary } from '../../core/models/scan-summary'
import { PomDeleteScan, PomScansSummary } from './operations.generated'

/** Returns all pockets of the user, including those in pending transfers. */
export async function fetchScansSummary(api: Api, onStale: OnStale | null): Promise<readonly ScanSummary[]> {
  const { user_scans_summary: scans } = await api.request(
    PomScansSummary,
    { width: cardWidthPx },
    { onStale },
  )
  return (scans ?? []).filter((scan) => scan !== null && scan !== undefined).map(toScanSummary)
}

export async function deletePomScan(api: Api, scanId: string): Promise<void> {
  const { delete_pom_scan: result } = await api.request(
    PomDeleteScan,
    { scanId },
    { retryUnlessChanged: [scanId] },
  )
  if (!result?.success) throw new ApiError('The scan was not deleted', 'refused')
}
