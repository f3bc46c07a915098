/** Uploads that finish sooner report no progress. */
const progressDelayMs = 1500
/**
 * If nothing has been sent for this long, the connection is dead, even if the browser reports no error.
 * Longer than a busy server lets photos wait (`maxWaitMs`).
 */
const stallTimeoutMs = 60_000

/**
 * Returns a function that works like `fetch` and reports the progress of the upload. `onUploadProgress`:
 * called with the percentage that has been sent, or with null when no progress should be shown.
 */
export function fetchWithUploadProgress(onUploadProgress: (percent: number | null) => void): typeof fetch {
  return (address, { method = 'GET', headers, body, signal } = {}) =>
    new Promise((resolve, reject) => {
      const request = new XMLHttpRequest()
      const startedAt = performance.now()
      request.open(method, String(address))
      request.responseType = 'arraybuffer'
      new Headers(headers).forEach((value, name) => request.setRequestHeader(name, value))
      let stallTimer: ReturnType<typeof setTimeout> | undefined
      const restartStallTimer = () => {
        clearTimeout(stallTimer)
        stallTimer = setTimeout(() => {
          reject(new TypeError('The upload has stalled'))
          request.abort()
        }, stallTimeoutMs)
      }
      request.upload.addEventListener('loadend', () => clearTimeout(stallTimer))
      request.upload.addEventListener('progress', ({ loaded, total }) => {
        restartStallTimer()
        const isSlow = loaded < total && performance.now() - startedAt > progressDelayMs
        onUploadProgress(isSlow ? Math.floor((loaded / total) * 100) : null)
      })
      request.addEventListener('load', () => {
        const type = request.getResponseHeader('Content-Type')
        const { status } = request
        const content = status === 204 ? null : (request.response as ArrayBuffer)
        resolve(new Response(content, { status, headers: type ? { 'Content-Type': type } : {} }))
      })
      request.addEventListener('error', () => reject(new TypeError('The server could not be reached')))
      request.addEventListener('abort', () => reject(signal?.reason as Error))
      if (signal?.aborted) return reject(signal.reason as Error)
      signal?.addEventListener('abort', () => request.abort(), { once: true })
      restartStallTimer()
      request.send(body as XMLHttpRequestBodyInit | null)
    })
}
