/** What the service worker sends for a page that is leaving. */
export interface PassedOn {
  readonly type: 'pass-on'
  readonly address: string
  readonly request: {
    readonly method?: string
    readonly headers: Record<string, string>
    readonly body?: string
  }
}

/**
 * Sends a text while the page is being left: a request of its own would end with it. It works like `fetch`, but nobody
 * learns the answer.
 */
export const passOn: typeof fetch = async (address, { method, headers, body } = {}) => {
  const worker = navigator.serviceWorker?.controller
  if (!worker) return fetch(address, { method, headers, body, keepalive: true })
  const request = { method, headers: Object.fromEntries(new Headers(headers)), body: String(body) }
  worker.postMessage({ type: 'pass-on', address: String(address), request } satisfies PassedOn)
  return new Response()
}
