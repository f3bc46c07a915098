import { cardWidthPx, imageUrlOf, previewUrlOf } from '../../../core/models/image'
import { type Api, ApiError, photoPlaceholder, type RequestOptions } from '../../../core/api/api'
import { type Brick, toBricks } from '../../../core/models/brick'
import { dataSources } from '../../../core/models/scan-mode'
import { toPileInfo } from '../../../core/models/user-parts-info'
import { CountDraftIdeas, CountDraftPuzzles, SaveScanDraft, UseScanDraft } from '../operations.generated'
import type { ScannerState } from './scanner-state'

type RecognisedScan = Pick<ScannerState, 'scanId' | 'imageUrl' | 'pile' | 'recognitionItems'>

interface Upload {
  readonly photo: Blob
  readonly isDemo: boolean
  /** Name of the recognition model; if empty, the server chooses one. */
  readonly config: string
}

/** Part numbers of detected objects that are no bricks. */
const nonPartNumbers = ['not_part', 'other_part', 'trash_bbox']

/** Uploads the photo of a pile. The server recognises the bricks and stores the scan as the user's draft. */
export async function saveScanDraft(
  api: Api,
  upload: Upload,
  options?: Pick<RequestOptions, 'signal' | 'onUploadProgress'>,
): Promise<RecognisedScan> {
  const variables = {
    image: photoPlaceholder,
    width: cardWidthPx,
    is_demo: upload.isDemo,
    ...(upload.config && { config: upload.config }),
  }
  const { save_scan_draft: draft } = await api.request(SaveScanDraft, variables, {
    ...options,
    photo: upload.photo,
  })
  const scanId = draft?.scan?.scan_id
  // Without an id the user would save the previous draft instead of this one.
  if (!scanId) throw new ApiError('The server returned no scan id', 'refused')
  const recognitionItems = toBricks(draft.parts).filter(({ partNum }) => !nonPartNumbers.includes(partNum))
  const { media, scan_date, total_parts } = draft.scan ?? {}
  const pile = toPileInfo(total_parts ?? recognitionItems.length, previewUrlOf(media), {
    scanDate: scan_date ? new Date(scan_date) : null,
    isDemo: upload.isDemo,
  })
  return { scanId, imageUrl: imageUrlOf(media), pile, recognitionItems }
}

/** A row is a tenth of the photo's height. */
const rowOf = ({ boundingBox }: Brick) => Math.floor(boundingBox.top / 0.1)

/** Sorts row by row, from left to right. */
export function sortInReadingOrder(bricks: readonly Brick[]): Brick[] {
  return bricks.toSorted((a, b) => rowOf(a) - rowOf(b) || a.boundingBox.left - b.boundingBox.left)
}

/** Returns how many ideas the ideas page will list for the draft. */
export async function countIdeas(api: Api): Promise<number> {
  const { rbr_stavlin_snb: feed } = await api.request(CountDraftIdeas, {})
  return feed?.totalCount ?? 0
}

/** Returns how many unsolved puzzles can be built from the draft. */
export async function countPuzzles(api: Api): Promise<number> {
  const { rbr_stavlin_puzzles_feed: feed } = await api.request(CountDraftPuzzles, {})
  return feed?.unsolved_count ?? 0
}

/**
 * Saves the draft as the quick-play scan or as a pocket. If the server has turned the previous quick-play
 * scan into a pocket, returns the number of that pocket.
 */
export async function commitScanDraft(
  api: Api,
  { mode, scanId, pocketNumber, pocketName }: ScannerState,
): Promise<number | undefined> {
  const pocket = mode === 'multiscan' && { scan_number: pocketNumber, scan_name: pocketName }
  const draft = { scan_type: dataSources[mode], scan_id: scanId, ...pocket }
  const { use_scan_draft } = await api.request(UseScanDraft, draft, { retryUnlessChanged: [scanId] })
  return use_scan_draft?.other_pile_pocket ?? undefined
}
