import { MotionToken } from '../tokens/motion-token'
import { measurePinch, identity, zoomAround } from './transform'

/**
 * Lets the user enlarge and move an element with two fingers, above everything else on the page. The element
 * returns to its place when the fingers are lifted. Returns a function that removes the listeners.
 */
export function attachPinchGesture(element: HTMLElement): () => void {
  // Older browsers don't support popovers, which `lift` needs.
  if (!element.showPopover) return () => {}
  const controller = new AbortController()
  const { signal } = controller
  let start: (ReturnType<typeof measurePinch> & { left: number; top: number }) | undefined
  let isReturning = false

  element.addEventListener(
    'touchmove',
    (event) => {
      // Touch events that can't be cancelled belong to a scroll gesture.
      if (event.touches.length < 2 || isReturning || !event.cancelable) return
      event.preventDefault()
      const pinch = measurePinch([...event.touches].map(({ clientX: x, clientY: y }) => ({ x, y })))
      if (!start) {
        // Releases the button below the fingers, because this gesture is not a tap.
        event.target?.dispatchEvent(new PointerEvent('pointercancel', { bubbles: true }))
        start = { ...pinch, ...lift(element) }
        // Listens on the touched elements themselves: if one of them is removed from the page, its events no
        // longer reach `element`.
        for (const { target } of event.touches)
          for (const eventName of ['touchend', 'touchcancel'] as const)
            (target as HTMLElement).addEventListener(eventName, release, { signal })
      }
      const origin = { x: start.middle.x - start.left, y: start.middle.y - start.top }
      const { scale, ...offset } = zoomAround(identity, pinch.distance / start.distance, origin)
      const x = offset.x + pinch.middle.x - start.middle.x
      const y = offset.y + pinch.middle.y - start.middle.y
      element.style.transform = `translate(${x}px, ${y}px) scale(${scale})`
    },
    { signal, passive: false },
  )

  const release = async (event: TouchEvent) => {
    if (!start || isReturning || event.touches.length > 1) return
    isReturning = true
    await element.animate({ transform: 'none' }, MotionToken.fast).finished.catch(() => undefined)
    putBack(element)
    start = undefined
    isReturning = false
  }

  return () => {
    controller.abort()
    if (start) putBack(element)
  }
}

/**
 * Moves the element itself to the browser's top layer. A clone would restart its video and lose its canvas
 * content.
 */
function lift(element: HTMLElement): { left: number; top: number } {
  const { left, top, width, height } = element.getBoundingClientRect()
  const parent = element.parentElement!
  parent.style.width = `${width}px`
  parent.style.height = `${height}px`
  Object.assign(element.style, {
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  })
  element.popover = 'manual'
  element.showPopover?.()
  return { left, top }
}

function putBack(element: HTMLElement): void {
  element.hidePopover?.()
  element.popover = null
  for (const node of [element, element.parentElement!]) node.removeAttribute('style')
}
