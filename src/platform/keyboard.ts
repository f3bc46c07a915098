/**
 * Calls `onChange` with the height in pixels that the on-screen keyboard covers. Returns the unsubscribe
 * function.
 */
export function watchKeyboard(onChange: (height: number) => void): () => void {
  const viewport = window.visualViewport
  if (!viewport) return () => {}
  const notify = () => {
    // Zooming in makes the viewport smaller too, without any keyboard.
    const isZoomed = viewport.scale > 1.01
    const coveredHeight = document.documentElement.clientHeight - viewport.height - viewport.offsetTop
    onChange(isZoomed ? 0 : Math.max(0, Math.round(coveredHeight)))
  }
  const abortController = new AbortController()
  viewport.addEventListener('resize', notify, { signal: abortController.signal })
  viewport.addEventListener('scroll', notify, { signal: abortController.signal })
  notify()
  return () => abortController.abort()
}
