import type { Tab } from '../../core/navigation/navigator'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'

/**
 * Moves an element into a tab of the tab bar, to show the user where to find it from now on. The element
 * stays invisible afterwards. If the page has no tab bar, the bar appears during the animation.
 */
export async function flyToTab(element: HTMLElement, tab: Tab): Promise<void> {
  const target = document.querySelector(`nav [data-tab="${tab}"]`) ?? element
  const [from, to] = [element, target].map((node) => node.getBoundingClientRect())
  const x = to!.x + to!.width / 2 - from!.x - from!.width / 2
  const y = to!.y + to!.height / 2 - from!.y - from!.height / 2
  const motion = prefersReducedMotion() ? MotionToken.instant : MotionToken.mediumInOut
  const endFrame = { transform: `translate(${x}px, ${y}px) scale(0.25)`, opacity: 0 }
  const tabBar = target.closest('nav')
  // Raises the tab bar above pages that slide up, which would otherwise cover it.
  tabBar?.parentElement?.animate({ zIndex: [1, 1] }, motion)
  tabBar?.animate({ opacity: 1, visibility: 'visible' }, motion)
  await element.animate([{ transform: 'none', opacity: 1 }, endFrame], { ...motion, fill: 'forwards' })
    .finished
}
