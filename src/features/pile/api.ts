import { type Api, ApiError } from '../../core/api/api'
import { cardWidthPx, imageUrlOf, previewUrlOf } from '../../core/models/image'
import type { PartShape } from '../../core/models/part-shape'
import { type Brick, toBrick, toBricks } from '../../core/models/brick'
import type { ScanSummary } from '../../core/models/scan-summary'
import { fetchScansSummary } from '../pockets'
import {
  PomAddPart,
  PomBBoxByClass,
  PomBBoxByScan,
  PomDeletePart,
  PomUpdateParts,
  PomUpdateScan,
  QuickPlayScan,
} from './operations.generated'

const width = cardWidthPx

interface Pile {
  readonly scan: ScanSummary
  readonly parts: readonly Brick[]
}

/** Loads a scan with its bricks. `scanId`: id of a pocket; empty for the quick-play scan. */
export async function fetchPile(api: Api, scanId = ''): Promise<Pile> {
  const [scan, bricks] = await Promise.all([
    scanId ? fetchPocket(api, scanId) : fetchQuickPlayScan(api),
    fetchBricksOfScan(api, scanId),
  ])
  return { scan: { ...scan, id: scanId || (bricks[0]?.scanId ?? scan.id) }, parts: bricks }
}

async function fetchPocket(api: Api, scanId: string): Promise<ScanSummary> {
  const scan = (await fetchScansSummary(api, null)).find(({ id }) => id === scanId)
  if (!scan) throw new ApiError('Pocket not found', 'refused', 'NOT_FOUND')
  return scan
}

async function fetchQuickPlayScan(api: Api): Promise<ScanSummary> {
  const { user_parts_data: data } = await api.request(QuickPlayScan, { width })
  const { scan_id, media, brick_count, verified_part_count } = data?.current_scan ?? {}
  return {
    id: scan_id ?? '',
    scanNumber: 0,
    scanName: '',
    totalParts: brick_count ?? 0,
    verifiedParts: verified_part_count ?? 0,
    exportId: '',
    imageUrl: imageUrlOf(media),
    previewUrl: previewUrlOf(media),
  }
}

export async function fetchBricksOfScan(api: Api, scanId: string): Promise<readonly Brick[]> {
  return toBricks((await api.request(PomBBoxByScan, { scanId, width })).scan_bboxes)
}

/** Loads all bricks with this part number, from all pockets. */
export async function fetchBricksOfPart(api: Api, partNum: string): Promise<readonly Brick[]> {
  return toBricks((await api.request(PomBBoxByClass, { partNum, width })).class_bboxes)
}

/** The properties of a brick that the user can change. */
export type BrickChange = Partial<PartShape & Pick<Brick, 'isAvailable' | 'colorName' | 'isTransparent'>>

/**
 * Changes some properties of bricks from the same scan. Returns the updated bricks, without those that
 * another phone has deleted.
 */
export async function updateBricks(
  api: Api,
  bricks: readonly Brick[],
  { partNum, score, isAvailable, colorName, isTransparent }: BrickChange,
): Promise<readonly Brick[]> {
  const change = {
    part_num: partNum,
    score,
    is_available: isAvailable,
    color_name: colorName,
    is_transparent: isTransparent,
  }
  const variables = {
    scanId: bricks[0]!.scanId,
    parts: bricks.map(({ partId }) => ({ part_id: partId, ...change })),
    width,
  }
  const response = await api.request(PomUpdateParts, variables, {
    retryUnlessChanged: bricks.map(({ partId }) => partId),
  })
  return toBricks(response.update_pom_part?.parts)
}

/**
 * Lets the server recognise the brick in a box. The result replaces the brick with the same id, if there is
 * one.
 */
export async function recogniseBrick(
  api: Api,
  { partId, scanId, boundingBox: { left, right, top, bottom } }: Brick,
): Promise<Brick> {
  const variables = { scan_id: scanId, bbox: { left, right, top, bottom }, bbox_id: partId, width }
  // The server may be busy recognising photos, so the timeout is as long as for uploading a photo.
  const { add_scan_part: response } = await api.request(PomAddPart, variables, {
    retryUnlessChanged: [partId],
    timeoutMs: 120_000,
  })
  if (!response?.part) throw new ApiError('The box was not saved', 'refused')
  return toBrick(response.part)
}

export async function deleteBrick(api: Api, { partId, scanId }: Brick): Promise<void> {
  const { delete_pom_part: response } = await api.request(
    PomDeletePart,
    { partId, scanId },
    { retryUnlessChanged: [partId] },
  )
  if (!response?.success) throw new ApiError('The part was not deleted', 'refused')
}

interface ScanChange {
  readonly scanName?: string
  readonly scanNumber?: number
  readonly verifiedPartCount?: number
}

export async function updateScan(api: Api, scanId: string, change: ScanChange): Promise<void> {
  const { update_pom_scan: response } = await api.request(
    PomUpdateScan,
    { scanId, ...change },
    { retryUnlessChanged: Object.keys(change).map((field) => `${scanId}/${field}`) },
  )
  if (!response?.success) throw new ApiError('The pocket was not changed', 'refused')
}
