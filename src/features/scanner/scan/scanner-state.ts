import type { LoadStatus } from '../../../core/models/load-status'
import type { Box, PilePart } from '../../../core/models/pile-part'
import type { ScanMode } from '../../../core/models/scan-mode'
import type { PileInfo } from '../../../core/models/user-parts-info'
import { initialScanQuality, type ScanQuality } from './scan-quality'

/** Quick play, or a scan that is kept in a pocket. */
export type ScannerMode = Exclude<ScanMode, 'collection'>

/**
 * - `initial`: ready for a photo
 * - `preparing`: a photo is on its way to the server
 * - `processing`: the server has answered; parts are revealed, ideas are counted
 * - `finish`: all of it is done
 * - `error`: the photo led to nothing
 */
type ScanStatus = 'initial' | 'preparing' | 'processing' | 'finish' | 'error'

export interface ScannerState {
  readonly mode: ScannerMode
  readonly status: ScanStatus
  /** Of keeping the scan, once the user goes on from it. */
  readonly finishStatus: LoadStatus
  /** Of counting ideas and puzzles; quick play only. */
  readonly resultsStatus: LoadStatus
  /**
   * The server was not reached. The screen has said that the photo is kept and goes on by itself, which holds also while
   * it is tried again: who leaves finds it the next time.
   */
  readonly isPhotoKept: boolean
  /** Whether the server had no time for the photo, which may be fine. */
  readonly isServerBusy: boolean
  readonly isDemo: boolean
  /** How much of the photo has left, when that takes its time; null when there is nothing to wait for. */
  readonly sentPercent: number | null
  /** All that were found. */
  readonly recognitionItems: readonly PilePart[]
  /** The boxes of all of them in reading order, in fractions of the photo. */
  readonly partBoxes: readonly Box[]
  /** What is highlighted: the latest ten while parts are revealed, then all. */
  readonly shownBoxes: readonly Box[]
  /** How many have been revealed so far. */
  readonly partsCount: number
  readonly ideasCount: number
  readonly puzzlesCount: number
  readonly isRevealStarted: boolean
  readonly isRevealFinished: boolean
  readonly quality: ScanQuality
  readonly scanId: string
  /** The photo, as the server keeps it. */
  readonly imageUrl: string
  /** What the user has to build with once it is kept. */
  readonly pile: PileInfo | null
  readonly pocketNumber: number
  readonly pocketName: string
  /** The user must choose the pocket before the first shot. */
  readonly needsPocketNumber: boolean
  /** The user has yet to be told what is wrong with the shot. */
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

/** A photo is being worked on, or has been. */
export function isScanStatusReady(status: ScanStatus): boolean {
  return status === 'preparing' || status === 'processing' || status === 'finish'
}

/** Something was found that the user can go on with. */
export function hasResults({ mode, partsCount, ideasCount, puzzlesCount, quality }: ScannerState): boolean {
  return partsCount > 0 && (mode === 'multiscan' || ideasCount + puzzlesCount > 0 || quality.isGood)
}

/** The server has answered, and what it found is yet to be seen. */
export function isRevealPending({ status, isRevealFinished }: ScannerState): boolean {
  return status === 'processing' && !isRevealFinished
}

/** All parts are out, and ideas are still being counted. */
export function isFinishingReveal({ isRevealFinished, resultsStatus }: ScannerState): boolean {
  return isRevealFinished && resultsStatus === 'loading'
}

/** The scan can't go on by itself. What was revealed stays; the user may try again or take another photo. */
export function hasFailed({ status, isRevealFinished, resultsStatus }: ScannerState): boolean {
  return status === 'error' || (status === 'processing' && isRevealFinished && resultsStatus === 'error')
}
