const ease = 'cubic-bezier(.25, .1, .25, 1)'
const easeOut = 'cubic-bezier(0, 0, .58, 1)'
const easeInOut = 'cubic-bezier(.42, 0, .58, 1)'

/**
 * Durations and easings for `element.animate(frames, MotionToken.short)`. The same values exist in CSS, as
 * `var(--short)`.
 */
export const MotionToken = {
  instant: { duration: 0, easing: easeOut },
  fast: { duration: 100, easing: easeOut },
  quick: { duration: 150, easing: easeOut },
  short: { duration: 200, easing: ease },
  medium: { duration: 300, easing: ease },
  mediumInOut: { duration: 300, easing: easeInOut },
  slow: { duration: 600, easing: ease },
  long: { duration: 1000, easing: easeInOut },
} as const

export type MotionToken = (typeof MotionToken)[keyof typeof MotionToken]

let reducedMotionQuery: MediaQueryList | undefined

/**
 * Whether the user prefers reduced motion. Animations started by scripts have to check this, because the CSS
 * rule that turns off animations doesn't affect them. Fast enough to be called in every frame.
 */
export function prefersReducedMotion(): boolean {
  reducedMotionQuery ??= matchMedia('(prefers-reduced-motion: reduce)')
  return reducedMotionQuery.matches
}
