import type { PomScansSummaryQuery } from '../api/types.generated'
import { imageUrlOf, previewUrlOf } from './image'

/** Highest number that a pocket can have. The server accepts no more than nine digits. */
export const maxScanNumber = 999_999_999

/** A pocket: a scan that the user keeps under a number. */
export interface ScanSummary {
  readonly id: string
  readonly scanNumber: number
  readonly scanName: string
  readonly totalParts: number
  readonly verifiedParts: number
  /**
   * Id of the transfer with which the user offers this pocket to another user; empty if the pocket isn't
   * offered.
   */
  readonly exportId: string
  readonly imageUrl: string
  readonly previewUrl: string
}

type Scan = NonNullable<NonNullable<PomScansSummaryQuery['user_scans_summary']>[number]>

export function toScanSummary(scan: Scan): ScanSummary {
  const totalParts = scan.total_parts ?? 0
  return {
    id: scan.scan_id ?? '',
    scanNumber: scan.scan_number ?? 0,
    scanName: scan.scan_name ?? '',
    totalParts,
    verifiedParts: Math.min(totalParts, scan.verified_part_count ?? 0),
    exportId: scan.export_id ?? '',
    imageUrl: imageUrlOf(scan.media),
    previewUrl: previewUrlOf(scan.media),
  }
}

/** Returns the number of bricks in several pockets. */
export function countBricks(scans: readonly ScanSummary[]): number {
  return scans.reduce((sum, { totalParts }) => sum + totalParts, 0)
}
