import { requestMotionSensorPermission } from '../../platform/motion-sensor'
import type { AnalyticsSource } from '../analytics/source'
import type { ScanMode } from '../models/scan-mode'
import type { Navigator } from './navigator'

export interface ScannerArguments {
  /** Default: 'single'. */
  mode?: Exclude<ScanMode, 'collection'>
  source: AnalyticsSource
  /** Explains how to scan even if the user has already seen that. */
  forceHowTo?: boolean
  /** Scans the demo photo instead of opening the camera. */
  isDemo?: boolean
}

/**
 * Opens the scanner. `position`: above the first page of the workshop tab, `over` the current page, or
 * `instead` of the current page.
 */
export function openScanner(
  navigator: Navigator,
  args: ScannerArguments,
  position: 'workshop' | 'over' | 'instead' = 'workshop',
): void {
  if (!args.isDemo) void requestMotionSensorPermission()
  if (position === 'instead') return void navigator.replace('/scanner', args)
  if (position === 'over') return void navigator.push('/scanner', args)
  navigator.popToFirst('workshop')
  void navigator.push('/scanner', args, { tab: 'workshop' })
}
