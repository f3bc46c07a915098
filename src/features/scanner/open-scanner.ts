import type { Navigator } from '../../core/navigation/navigator'
import { askForMotionSensor } from '../../platform/motion-sensor'
import type { ScannerArguments } from '.'

/** Scanning always starts from the workshop, wherever it was asked for. */
export function openScanner(navigator: Navigator, args: ScannerArguments): void {
  void askForMotionSensor()
  navigator.popToFirst('workshop')
  void navigator.push('/scanner', args, { tab: 'workshop' })
}
