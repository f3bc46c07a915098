let hasNativeTransition = false

/** To be called before anything else listens to Back. */
export function watchNativeBackTransitions(): void {
  addEventListener('popstate', ({ hasUAVisualTransition }) => {
    hasNativeTransition = Boolean(hasUAVisualTransition)
    setTimeout(() => (hasNativeTransition = false))
  })
}

/**
 * Some browsers slide the place before into sight by themselves, under the finger that swipes back. What changes in
 * that moment must not move a second time.
 */
export function hasNativeBackTransition(): boolean {
  return hasNativeTransition
}
