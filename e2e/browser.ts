import { findBrowser } from '../tools/browser.js'

/**
 * Chromium renders the suggestions of its address bar as two extra pages, which takes a tenth of each test's
 * time. Only the last `--disable-features` counts, so the features that Playwright disables are repeated
 * here.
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
