/** Keeps the screen on until the function that it gives is called, also after the user was away for a while. */
export function keepAwake(): () => void {
  let lock: WakeLockSentinel | undefined
  let isActive = true
  const acquireLock = async () => {
    if (!isActive || document.visibilityState !== 'visible') return
    // Refused when the battery is low, and missing in some browsers: then the screen goes off as usual.
    const newLock = await navigator.wakeLock?.request('screen').catch(() => undefined)
    if (isActive) lock = newLock
    else void newLock?.release()
  }
  document.addEventListener('visibilitychange', acquireLock)
  void acquireLock()
  return () => {
    isActive = false
    document.removeEventListener('visibilitychange', acquireLock)
    void lock?.release()
  }
}

interface ColourRequest {
  readonly colour: string
}
const colourRequests: ColourRequest[] = []
/** Of the bar when no page wishes for another. */
let defaultColour: string | undefined

/**
 * Colours the device's own bar above the app until the function that it gives is called. The newest wish holds: pages
 * overlap while one makes room for the other.
 */
export function setStatusBar(colour: string): () => void {
  const request = { colour }
  colourRequests.push(request)
  colourStatusBar()
  return () => {
    colourRequests.splice(colourRequests.indexOf(request), 1)
    colourStatusBar()
  }
}

function colourStatusBar(): void {
  const meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
  if (!meta) return
  defaultColour ??= meta.content
  meta.content = colourRequests.at(-1)?.colour ?? defaultColour
}
