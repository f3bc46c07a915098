import type { AuthenticatedRestClient } from '../../../core/api/rest'

/** The first tells all there is to know, the second is what other services of builders read. */
export type PartsExportType = 'vurorevizi' | 'rebrickable'

const fileNames: Record<PartsExportType, string> = {
  vurorevizi: 'vurorevizi-parts.csv',
  rebrickable: 'vurorevizi-to-rebrickable-parts.csv',
}

/** The parts of some scans as a file for spreadsheets. */
export async function exportPartList(
  rest: Pick<AuthenticatedRestClient, 'request'>,
  format: PartsExportType,
  scanIds: readonly string[],
): Promise<File> {
  const query = new URLSearchParams(scanIds.map((id) => ['scan_id', id]))
  const response = await rest.request(`/pom-partlist-export/${format}?${query}`, {
    headers: { accept: 'text/csv' },
  })
  return new File([await response.blob()], fileNames[format], { type: 'text/csv' })
}
