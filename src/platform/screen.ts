/** Keeps the screen on until the function that it gives is called, also after the user was away for a while. */
export function keepAwake(): () => void {
  let lock: WakeLockSentinel | undefined
  let isWanted = true
  const request = async () => {
    if (!isWanted || document.visibilityState !== 'visible') return
    // Refused when the battery is low, and missing in some browsers: then the screen goes off as usual.
    const given = await navigator.wakeLock?.request('screen').catch(() => undefined)
    if (isWanted) lock = given
    else void given?.release()
  }
  document.addEventListener('visibilitychange', request)
  void request()
  return () => {
    isWanted = false
    document.removeEventListener('visibilitychange', request)
    void lock?.release()
  }
}

interface ColourWish {
  readonly colour: string
}
const colourWishes: ColourWish[] = []
/** Of the bar when no page wishes for another. */
let usualColour: string | undefined

/**
 * Colours the device's own bar above the app until the function that it gives is called. The newest wish holds: pages
 * overlap while one makes room for the other.
 */
export function setStatusBar(colour: string): () => void {
  const wish = { colour }
  colourWishes.push(wish)
  colourStatusBar()
  return () => {
    colourWishes.splice(colourWishes.indexOf(wish), 1)
    colourStatusBar()
  }
}

function colourStatusBar(): void {
  const meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
  if (!meta) return
  usualColour ??= meta.content
  meta.content = colourWishes.at(-1)?.colour ?? usualColour
}
