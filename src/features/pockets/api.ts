import { cardWidth } from '../../core/models/image'
import { type Api, ApiError, type WhenOld } from '../../core/api/api'
import { type ScanSummary, toScanSummary } from '../../core/models/scan-summary'
import { PomDeleteScan, PomScansSummary } from './operations.generated'

/** All scans of the user, also those that are being handed to somebody else. */
export async function fetchScansSummary(api: Api, whenOld: WhenOld | null): Promise<readonly ScanSummary[]> {
  const { user_scans_summary: scans } = await api.request(PomScansSummary, { width: cardWidth }, { whenOld })
  return (scans ?? []).filter((scan) => scan !== null && scan !== undefined).map(toScanSummary)
}

export async function deletePomScan(api: Api, scanId: string): Promise<void> {
  const { delete_pom_scan: answer } = await api.request(PomDeleteScan, { scanId }, { isRepeatable: true })
  if (!answer?.success) throw new ApiError('The scan was not deleted', 'refused')
}
