import { findBrowser } from '../tools/browser.js'

/**
 * Chromium draws the list below its address bar with two pages of its own, a tenth of all that a road costs. Only the
 * last such switch counts, so what the test tool turns off stands here too.
 */
const disabledFeatures = [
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

export function launchOptions(...args: readonly string[]) {
  return { executablePath: findBrowser(), args: [`--disable-features=${disabledFeatures}`, ...args] }
}
