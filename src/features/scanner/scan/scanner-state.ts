import type { LoadStatus } from '../../../core/models/load-status'
import type { Box, Brick } from '../../../core/models/brick'
import type { ScanMode } from '../../../core/models/scan-mode'
import type { PileInfo } from '../../../core/models/user-parts-info'
import { initialScanQuality, type ScanQuality } from './scan-quality'

/** `single`: for quick play; `multiscan`: for a pocket. */
export type ScannerMode = Exclude<ScanMode, 'collection'>

/**
 * - `initial`: ready for a photo
 * - `preparing`: the photo is being uploaded and recognised
 * - `processing`: the server has responded; bricks are being revealed and ideas counted
 * - `finish`: everything is done
 * - `error`: the photo could not be sent or recognised
 */
type ScanStatus = 'initial' | 'preparing' | 'processing' | 'finish' | 'error'

export interface ScannerState {
  readonly mode: ScannerMode
  readonly status: ScanStatus
  /** Status of saving the scan. */
  readonly finishStatus: LoadStatus
  /** Status of counting ideas and puzzles, only for quick play. */
  readonly resultsStatus: LoadStatus
  /**
   * Whether the photo couldn't be sent and is kept until the network is back, also if the user leaves the
   * scanner, unless `isStorageBlocked`. Stays true during retries, and if the server is busy then.
   */
  readonly isPhotoKept: boolean
  /** Whether the phone can't store photos. They are then lost if the user leaves the scanner. */
  readonly isStorageBlocked?: boolean
  /** Whether the server was too busy to process the photo. The photo itself may be fine. */
  readonly isServerBusy: boolean
  readonly isDemo: boolean
  /** Percentage of the photo that has been uploaded; null unless the upload is slow. */
  readonly sentPercent: number | null
  /** All detected bricks. */
  readonly recognitionItems: readonly Brick[]
  /** The boxes of all bricks in reading order, in fractions of the photo. */
  readonly partBoxes: readonly Box[]
  /** The highlighted boxes: the latest ten while bricks are being revealed, then all. */
  readonly shownBoxes: readonly Box[]
  /** Number of bricks revealed so far. */
  readonly partsCount: number
  readonly ideasCount: number
  readonly puzzlesCount: number
  readonly isRevealStarted: boolean
  readonly isRevealFinished: boolean
  readonly quality: ScanQuality
  readonly scanId: string
  /** Address of the photo on the server. */
  readonly imageUrl: string
  /** The quick-play scan as it will be after saving. */
  readonly pile: PileInfo | null
  readonly pocketNumber: number
  readonly pocketName: string
  /** Whether the user has to choose a pocket before taking the photo. */
  readonly needsPocketNumber: boolean
  /** Whether to tell the user what is wrong with the photo. */
  readonly needsWarning: boolean
}

export const initialScan = {
  finishStatus: 'initial',
  resultsStatus: 'initial',
  isServerBusy: false,
  isDemo: false,
  sentPercent: null,
  recognitionItems: [],
  partBoxes: [],
  shownBoxes: [],
  partsCount: 0,
  ideasCount: 0,
  puzzlesCount: 0,
  isRevealStarted: false,
  isRevealFinished: false,
  quality: initialScanQuality,
  scanId: '',
  imageUrl: '',
  pile: null,
  needsWarning: false,
} satisfies Partial<ScannerState>

/** Whether a photo is being processed or has been scanned. */
function isScanStatusReady(status: ScanStatus): boolean {
  return status === 'preparing' || status === 'processing' || status === 'finish'
}

/** Whether the user would lose a photo or its results by leaving the scanner. */
export function wouldLoseScan(state: ScannerState): boolean {
  if (state.isPhotoKept) return state.isStorageBlocked ?? false
  return isScanStatusReady(state.status) && state.finishStatus !== 'loading'
}

/** Whether the scan is good enough to be saved. */
export function hasResults({ mode, partsCount, ideasCount, puzzlesCount, quality }: ScannerState): boolean {
  return partsCount > 0 && (mode === 'multiscan' || ideasCount + puzzlesCount > 0 || quality.isGood)
}

/** Whether the server has responded, but not all bricks have been revealed. */
export function isRevealPending({ status, isRevealFinished }: ScannerState): boolean {
  return status === 'processing' && !isRevealFinished
}

/** Whether all bricks have been revealed, but ideas are still being counted. */
export function isFinishingReveal({ isRevealFinished, resultsStatus }: ScannerState): boolean {
  return isRevealFinished && resultsStatus === 'loading'
}

/**
 * Whether a step has failed, so that the user can try again or take another photo. Bricks that were already
 * revealed stay visible.
 */
export function hasFailed({ status, isRevealFinished, resultsStatus }: ScannerState): boolean {
  return status === 'error' || (status === 'processing' && isRevealFinished && resultsStatus === 'error')
}
