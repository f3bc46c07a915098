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

/** Colours the device's own bar above the app. Gives the function that brings back the colour from before. */
export function setStatusBar(color: string): () => void {
  const meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
  const before = meta?.content
  if (meta) meta.content = color
  return () => {
    if (meta && meta.content === color) meta.content = before ?? ''
  }
}
