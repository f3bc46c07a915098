/** Keeps the screen on until the returned function is called, even if the user leaves the app and returns. */
export function keepAwake(): () => void {
  let lock: WakeLockSentinel | undefined
  let isActive = true
  const acquireLock = async () => {
    if (!isActive || document.visibilityState !== 'visible') return
    // `request` rejects if the battery is low, and some browsers lack `wakeLock`. The screen then turns off as
    // usual.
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
/** Colour of the status bar when no page has requested another. */
let defaultColour: string | undefined

/**
 * Sets the colour of the device's status bar until the returned function is called. During a transition, two
 * pages request a colour: the later request wins.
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
