import type { AuthenticatedRestClient } from '../../../core/api/rest'

/** `vurorevizi` contains all details of the parts, `rebrickable` only what that site can import. */
export type PartsExportType = 'vurorevizi' | 'rebrickable'

const fileNames: Record<PartsExportType, string> = {
  vurorevizi: 'vurorevizi-parts.csv',
  rebrickable: 'vurorevizi-to-rebrickable-parts.csv',
}

/** Returns the parts of the scans as a CSV file. */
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
