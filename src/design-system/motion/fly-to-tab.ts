import type { Tab } from '../../core/navigation/navigator'
import { MotionToken, prefersReducedMotion } from '../tokens/motion-token'

/** What is shown flies into a tab of the bar, where it is found from now on. It leaves its place empty. */
export async function flyToTab(source: HTMLElement, tab: Tab): Promise<void> {
  const target = document.querySelector<HTMLElement>(`nav [data-tab="${tab}"]`)
  const sky = target?.closest('nav')?.parentElement?.parentElement
  const isStill = !target || !sky || prefersReducedMotion()
  const copy = source.cloneNode(true) as HTMLElement
  source.style.visibility = 'hidden'
  if (isStill) return
  const [from, to, ground] = [source, target, sky].map((element) => element.getBoundingClientRect())
  copy.inert = true
  copy.ariaHidden = 'true'
  Object.assign(copy.style, {
    position: 'absolute',
    left: `${from!.left - ground!.left}px`,
    top: `${from!.top - ground!.top}px`,
    width: `${from!.width}px`,
    height: `${from!.height}px`,
    margin: '0',
    pointerEvents: 'none',
  })
  sky.append(copy)
  const way = (axis: 'x' | 'y', length: 'width' | 'height') =>
    to![axis] + to![length] / 2 - from![axis] - from![length] / 2
  const end = {
    transform: `translate(${way('x', 'width')}px, ${way('y', 'height')}px) scale(0.25)`,
    opacity: 0,
  }
  await copy.animate([{ transform: 'none', opacity: 1 }, end], MotionToken.mediumInOut).finished
  copy.remove()
}
