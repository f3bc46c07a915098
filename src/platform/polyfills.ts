/**
 * Polyfills for the oldest supported browsers (`browserslist` in `package.json`). The page and the service
 * worker import this file first. `tools/types.js` rejects features that these browsers lack, unless this file
 * adds them.
 */

URL.canParse ??= (address, base) => {
  try {
    return Boolean(new URL(address, base))
  } catch {
    return false
  }
}

AbortSignal.any ??= (signals) => {
  const controller = new AbortController()
  const { signal } = controller
  for (const source of signals) {
    if (source.aborted) controller.abort(source.reason)
    source.addEventListener('abort', () => controller.abort(source.reason), { signal })
  }
  return signal
}

if ('window' in globalThis) {
  // Missing in Safari, and therefore in every browser on iPhones.
  window.requestIdleCallback ??= (work) => window.setTimeout(work, 1)

  Element.prototype.checkVisibility ??= function (this: Element) {
    return this.getClientRects().length > 0
  }
}
