let hasSlid = false

/** To be called before anything else listens to Back. */
export function watchBackSwipes(): void {
  addEventListener('popstate', ({ hasUAVisualTransition }) => {
    hasSlid = Boolean(hasUAVisualTransition)
    setTimeout(() => (hasSlid = false))
  })
}

/**
 * Some browsers slide the place before into sight by themselves, under the finger that swipes back. What changes in
 * that moment must not move a second time.
 */
export function hasBrowserSlid(): boolean {
  return hasSlid
}
