import type { AuthenticatedRestClient } from '../../../core/api/rest'

/** `vurorevizi` contains all details of the bricks, `rebrickable` only what that site can import. */
export type PartsExportType = 'vurorevizi' | 'rebrickable'

const fileNames: Record<PartsExportType, string> = {
  vurorevizi: 'vurorevizi-parts.csv',
  rebrickable: 'vurorevizi-to-rebrickable-parts.csv',
}

/** More ids would make the address longer than the 8 KB that some proxies accept. */
const maxIdsInAddress = 150

/** Returns the bricks of the pockets as a CSV file. */
export async function exportPartList(
  rest: Pick<AuthenticatedRestClient, 'request'>,
  format: PartsExportType,
  scanIds: readonly string[],
): Promise<File> {
  const path = `/pom-partlist-export/${format}` as const
  const headers = { accept: 'text/csv' }
  const query = new URLSearchParams(scanIds.map((id) => ['scan_id', id]))
  const response = await (scanIds.length > maxIdsInAddress
    ? rest.request(path, { method: 'POST', headers, body: JSON.stringify(scanIds) })
    : rest.request(`${path}?${query}`, { headers }))
  return new File([await response.blob()], fileNames[format], { type: 'text/csv' })
}
