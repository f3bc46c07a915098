import { isIos } from './device'

let hasNativeTransition = false

/** Call this before adding any `popstate` listener that uses `hasNativeBackTransition`. */
export function watchNativeBackTransitions(): void {
  addEventListener('popstate', ({ hasUAVisualTransition }) => {
    // Before version 18, iOS also animates the swipe, but doesn't report it.
    hasNativeTransition = hasUAVisualTransition ?? isIos()
    setTimeout(() => (hasNativeTransition = false))
  })
}

/**
 * Whether the browser itself is animating the current Back or Forward, as some do during a swipe. The app
 * must not animate the same change again.
 */
export function hasNativeBackTransition(): boolean {
  return hasNativeTransition
}
