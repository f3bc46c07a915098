/** What the service worker sends for a page that is being left, or lies hidden and may be ended any time. */
export interface ProxiedRequest {
  readonly type: 'pass-on'
  readonly address: string
  readonly request: {
    readonly method?: string
    readonly headers: Record<string, string>
    readonly body?: string
  }
}

/** Goes back to the page, if it is still there; null when the server was not reached. */
export type ProxiedResponse =
  | null
  | (Required<Pick<ResponseInit, 'status' | 'headers'>> & { readonly body: string })

/** `fetch` for a text that arrives also when the page ends now: a request of its own would end with it. */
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

/** `fetch`, but what is to outlive the page does so also when it is sent while the user leaves. */
export const keepaliveFetch: typeof fetch = (address, request) =>
  request?.keepalive && document.visibilityState === 'hidden'
    ? fetchThroughServiceWorker(address, request)
    : fetch(address, request)
