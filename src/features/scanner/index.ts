import type { AnalyticsSource } from '../../core/analytics/source'
import type { ScanMode } from '../../core/models/scan-mode'
import type { Navigator } from '../../core/navigation/navigator'

export interface ScannerArguments {
  /** 'single' when absent. */
  mode?: Exclude<ScanMode, 'collection'>
  source: AnalyticsSource
  /** Explains how to scan, also to those who have seen it. */
  forceHowTo?: boolean
}

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/scanner': ScannerArguments
  }
}

/** Scanning always starts from the workshop, wherever it was asked for. */
export function openScanner(navigator: Navigator, args: ScannerArguments): void {
  navigator.popToFirst('workshop')
  void navigator.push('/scanner', args, { tab: 'workshop' })
}
