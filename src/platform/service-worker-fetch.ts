/**
 * Message that asks the service worker to send a request. The request then completes even if the page is
 * closed.
 */
export interface ProxiedRequest {
  readonly type: 'pass-on'
  readonly address: string
  readonly request: {
    readonly method?: string
    readonly headers: Record<string, string>
    readonly body?: string
  }
}

/** The service worker's reply to the page; null if the server was unreachable. */
export type ProxiedResponse =
  | null
  | (Required<Pick<ResponseInit, 'status' | 'headers'>> & { readonly body: string })

/**
 * Like `fetch` with a text as body, but completes even if the page is closed: the service worker sends the
 * request.
 */
export const fetchThroughServiceWorker: typeof fetch = (address, { method, headers, body, signal } = {}) => {
  const worker = navigator.serviceWorker?.controller
  if (!worker) return fetch(address, { method, headers, body, signal, keepalive: true })
  return new Promise((resolve, reject) => {
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', ({ data }: MessageEvent<ProxiedResponse>) => {
      port1.close()
      if (data) resolve(new Response(data.body || null, data))
      else reject(new TypeError('The server could not be reached'))
    })
    port1.start()
    signal?.addEventListener('abort', () => reject(signal.reason as Error))
    const request = { method, headers: Object.fromEntries(new Headers(headers)), body: String(body) }
    worker.postMessage({ type: 'pass-on', address: String(address), request } satisfies ProxiedRequest, [
      port2,
    ])
  })
}

/**
 * Like `fetch`, but requests with `keepalive` complete even if the user is just leaving the app. Without the
 * service worker, browsers drop many of them together with the page.
 */
export const keepaliveFetch: typeof fetch = (address, request) =>
  request?.keepalive && document.visibilityState === 'hidden'
    ? fetchThroughServiceWorker(address, request)
    : fetch(address, request)
