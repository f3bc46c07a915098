/**
 * For what one of the lowest browsers doesn't have, see `browserslist` in `package.json`. Loaded before anything else, by
 * the page and by its service worker. `tools/types.js` reads here what the app may use all the same.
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
  // No Safari has it, nor any other browser on iPhones.
  window.requestIdleCallback ??= (work) => window.setTimeout(work, 1)

  Element.prototype.checkVisibility ??= function (this: Element) {
    return this.getClientRects().length > 0
  }
}
