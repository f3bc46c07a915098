import type { AnalyticsSource } from '../../core/analytics/source'
import type { ScannerMode } from './scan/scanner-state'

export { openScanner } from './open-scanner'
export { showHowPocketsScanSheet } from './how-to/pockets-guide'
export { showHowToScanSheet, type TutorialPage, TutorialSheet } from './how-to/tutorial'

export interface ScannerArguments {
  /** 'single' when absent. */
  mode?: ScannerMode
  source: AnalyticsSource
  /** Explains how to scan, also to those who have seen it. */
  forceHowTo?: boolean
  /** Scans the demo photo instead of opening the camera. */
  isDemo?: boolean
}

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/scanner': ScannerArguments
  }
}
