import type { UserPartsDataQuery } from '../api/types.generated'
import { previewUrlOf } from './image'
import type { ScanMode } from './scan-mode'

/** What the user has in each source, such as the number of bricks. */
export type UserPartsInfo = Readonly<Record<ScanMode, SourceContents>> & {
  readonly scanDate: Date | null
  /** Whether the quick-play scan shows the demo photo. */
  readonly isDemo: boolean
  /** How many of the bricks in pockets the user has checked. */
  readonly verifiedBrickCount: number
}

/** The part of `UserPartsInfo` that a new quick-play scan changes. */
export type PileInfo = Pick<UserPartsInfo, 'single' | 'scanDate' | 'isDemo'>

/** What one source contains. */
interface SourceContents {
  readonly brickCount: number
  /** Number of sets or pockets. */
  readonly itemCount: number
  readonly items: readonly PartsSourceItem[]
  /** Increases with every change on the server, even if the other fields stay the same. */
  readonly lastChange: number
}

export interface PartsSourceItem {
  readonly imageUrl: string
  /** Number of the pocket; 0 for sets. */
  readonly number: number
}

const emptySource: SourceContents = { brickCount: 0, itemCount: 0, items: [], lastChange: 0 }

export const noUserParts: UserPartsInfo = {
  single: emptySource,
  collection: emptySource,
  multiscan: emptySource,
  scanDate: null,
  isDemo: false,
  verifiedBrickCount: 0,
}

export function toPileInfo(
  brickCount: number,
  photo: string,
  { scanDate, isDemo, lastChange = 0 }: Pick<UserPartsInfo, 'scanDate' | 'isDemo'> & { lastChange?: number },
): PileInfo {
  const items = photo ? [{ imageUrl: photo, number: 0 }] : []
  return { single: { brickCount, itemCount: brickCount ? 1 : 0, items, lastChange }, scanDate, isDemo }
}

export function toUserPartsInfo(data: UserPartsDataQuery['user_parts_data']): UserPartsInfo {
  const { current_scan: scan, user_sets: sets, multiscan: pockets } = data ?? {}
  const pocketBricks = pockets?.total_brick_count ?? 0
  return {
    ...toPileInfo(scan?.brick_count ?? 0, previewUrlOf(scan?.media), {
      scanDate: scan?.scan_date ? new Date(scan.scan_date) : null,
      isDemo: scan?.is_demo ?? false,
      lastChange: scan?.last_change ?? 0,
    }),
    collection: {
      brickCount: sets?.total_brick_count ?? 0,
      itemCount: sets?.total_set_count ?? 0,
      items: (sets?.items ?? []).flatMap((item) =>
        item ? { imageUrl: previewUrlOf(item.media), number: 0 } : [],
      ),
      lastChange: sets?.last_change ?? 0,
    },
    multiscan: {
      brickCount: pocketBricks,
      itemCount: pockets?.total_scan_count ?? 0,
      items: (pockets?.items ?? []).flatMap((item) =>
        item ? { imageUrl: previewUrlOf(item.media), number: item.scan_number ?? 0 } : [],
      ),
      lastChange: pockets?.last_change ?? 0,
    },
    verifiedBrickCount: Math.min(pocketBricks, pockets?.verified_part_count ?? 0),
  }
}
