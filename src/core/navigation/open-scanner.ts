import { requestMotionSensorPermission } from '../../platform/motion-sensor'
import type { AnalyticsSource } from '../analytics/source'
import type { ScanMode } from '../models/scan-mode'
import type { Navigator } from './navigator'

export interface ScannerArguments {
  /** 'single' when absent. */
  mode?: Exclude<ScanMode, 'collection'>
  source: AnalyticsSource
  /** Explains how to scan, also to those who have seen it. */
  forceHowTo?: boolean
  /** Scans the demo photo instead of opening the camera. */
  isDemo?: boolean
}

/**
 * Scanning starts from the workshop, wherever it was asked for. Pages of the workshop itself have it open `over` them, so
 * that closing leads back, or `instead` of them.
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
