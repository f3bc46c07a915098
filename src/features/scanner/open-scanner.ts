import type { AnalyticsSource } from '../../core/analytics/source'
import type { Navigator } from '../../core/navigation/navigator'
import { askForMotionSensor } from '../../platform/motion-sensor'
import type { ScannerMode } from './scan/scanner-state'

export interface ScannerArguments {
  /** 'single' when absent. */
  mode?: ScannerMode
  source: AnalyticsSource
  /** Explains how to scan, also to those who have seen it. */
  forceHowTo?: boolean
  /** Scans the demo photo instead of opening the camera. */
  isDemo?: boolean
}

/** Scanning always starts from the workshop, wherever it was asked for. */
export function openScanner(navigator: Navigator, args: ScannerArguments): void {
  void askForMotionSensor()
  navigator.popToFirst('workshop')
  void navigator.push('/scanner', args, { tab: 'workshop' })
}
