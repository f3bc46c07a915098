import { findBrowser } from '../tools/browser.js'

/**
 * Chromium draws the list below its address bar with two pages of its own, a tenth of all that a road costs. Only the
 * last such switch counts, so what the test tool turns off stands here too.
 */
const without = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'MediaRouter',
  'OptimizationHints',
  'PaintHolding',
  'ThirdPartyStoragePartitioning',
]

export function browserWith(...args: readonly string[]) {
  return { executablePath: findBrowser(), args: [`--disable-features=${without}`, ...args] }
}
