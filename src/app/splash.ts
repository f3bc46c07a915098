import { MotionToken, prefersReducedMotion } from '../design-system/tokens/motion-token'

/** Removes the splash screen, which `index.html` shows from the start. */
export function hideSplash(): void {
  const splash = document.getElementById('splash')
  if (!splash) return
  splash.style.pointerEvents = 'none'
  const timing = prefersReducedMotion() ? MotionToken.instant : MotionToken.quick
  splash.animate({ opacity: 0 }, timing).addEventListener('finish', () => splash.remove())
}
