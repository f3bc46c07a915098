import type { AnalyticsProperties, AnalyticsService } from '../../../core/analytics/analytics'
import type { AnalyticsSource } from '../../../core/analytics/source'
import { analyticsSourceNames } from '../../parts-source'
import type { ScannerState } from './scanner-state'

/** Where the user opened the scanning tips. */
export type HowToSource = 'scanner' | 'onboarding' | 'warning'

/** Sends the scanner's analytics events. */
export class ScanAnalytics {
  constructor(
    private readonly analytics: Pick<AnalyticsService, 'logAnalyticsEvent'>,
    private readonly source: AnalyticsSource,
  ) {}

  scannerShown(state: ScannerState): void {
    this.#logWithStateName('scanner_shown', state)
  }

  startTapped(state: ScannerState): void {
    this.#logWithStateName('start_scanning_tapped', state)
  }

  closeTapped(state: ScannerState): void {
    this.#logWithStateName('scanner_close_tapped', state)
  }

  howToShown(source: HowToSource, state: ScannerState): void {
    this.#log('how_to_scan_shown', { source, type: analyticsSourceNames[state.mode] })
  }

  scanStarted(photoBytes: number, state: ScannerState): void {
    this.#log('scanning_started', {
      ...this.#sourceProperties(state),
      is_demo: String(state.isDemo),
      image_size_mb: toMegabytes(photoBytes),
    })
  }

  detectionFailed(error: unknown, photoBytes: number, durationSeconds: number, state: ScannerState): void {
    this.#log('scanning_detection_error', {
      ...this.#sourceProperties(state),
      model: navigator.userAgent,
      error: String(error),
      is_demo: String(state.isDemo),
      time_span: durationSeconds,
      image_size_mb: toMegabytes(photoBytes),
    })
  }

  resultsFailed(error: unknown, state: ScannerState): void {
    this.#log('scanning_calc_error', {
      error: String(error),
      ...this.#sourceProperties(state),
      ...resultProperties(state),
    })
  }

  scanFinished(state: ScannerState): void {
    this.#log('scanning_finished', {
      ...this.#sourceProperties(state),
      ...resultProperties(state),
      is_demo: String(state.isDemo),
    })
  }

  warningShown(state: ScannerState): void {
    this.#log('scanner_warning_shown', { ...this.#sourceProperties(state), ...resultProperties(state) })
  }

  scanSaved(state: ScannerState): void {
    this.#log('scanning_finished_tapped', savingProperties(state))
  }

  savingFailed(error: unknown, state: ScannerState): void {
    this.#log('scanning_save_error', { error: String(error), ...savingProperties(state) })
  }

  #logWithStateName(name: string, state: ScannerState): void {
    this.#log(name, { ...this.#sourceProperties(state), state: scanAnalyticsStateName(state) })
  }

  #sourceProperties(state: ScannerState) {
    return { source: this.source, type: analyticsSourceNames[state.mode] }
  }

  #log(name: string, properties: AnalyticsProperties): void {
    this.analytics.logAnalyticsEvent(name, properties)
  }
}

function scanAnalyticsStateName({ mode, pocketNumber, status, quality }: ScannerState): string {
  if (mode === 'multiscan' && pocketNumber === 0) return 'pocket_numbering'
  if (status === 'finish') return quality.isGood ? 'finished' : 'warning'
  return status === 'preparing' || status === 'processing' ? 'started' : 'empty'
}

function countProperties({ ideasCount, partsCount, puzzlesCount }: ScannerState): AnalyticsProperties {
  return { ideas_count: ideasCount, parts_count: partsCount, pzls_count: puzzlesCount }
}

const goodOrBad = (isGood: boolean) => (isGood ? 'good' : 'bad')

function qualityProperties({ quality }: ScannerState): AnalyticsProperties {
  return {
    scan_quality: goodOrBad(quality.isGood),
    shot_angle: goodOrBad(quality.isAngleOk),
    parts_overlap: goodOrBad(quality.isOverlapOk),
    parts_enough: goodOrBad(quality.isPartsCountOk),
  }
}

function savingProperties(state: ScannerState): AnalyticsProperties {
  return {
    type: analyticsSourceNames[state.mode],
    ...countProperties(state),
    ...qualityProperties(state),
  }
}

function resultProperties(state: ScannerState): AnalyticsProperties {
  const { duration, overlapPercent, pitchAngle, rollAngle } = state.quality
  return {
    ...countProperties(state),
    time_span: duration,
    parts_overlap_value: overlapPercent,
    ...qualityProperties(state),
    ...(pitchAngle !== null && { pitch_angle_value: pitchAngle }),
    ...(rollAngle !== null && { roll_angle_value: rollAngle }),
  }
}

function toMegabytes(bytes: number): number {
  return Math.round((bytes / 1024 ** 2) * 100) / 100
}
