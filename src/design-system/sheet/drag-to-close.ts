/**
 * Speed in pixels per millisecond. A sheet that is released at a higher speed closes, however little it has
 * moved.
 */
const minFlingSpeed = 0.4
/** Movement from which a press counts as a drag. */
const dragThresholdPx = 6

/**
 * Lets the user drag a sheet down to close it. The sheet can be caught while it is still moving, and resists
 * being dragged upwards. A list inside the sheet scrolls to its top before the sheet moves. Returns a
 * function that removes the listeners.
 */
export function dragToClose(sheet: HTMLElement, close: () => void): () => void {
  let start: { x: number; y: number; offset: number; lists: Element[] } | undefined
  let isDragging = false
  let lastMove = { y: 0, time: 0, speed: 0 }

  const handlePointerDown = (event: PointerEvent) => {
    if (!event.isPrimary || event.button !== 0) return
    const target = event.target as Element
    if (event.pointerType === 'mouse' && target.closest('input, textarea, [draggable=true]')) return
    const ancestors = ancestorsWithin(sheet, target)
    // Elements with their own gestures, such as a photo that can be moved, keep them.
    if (ancestors.some((element) => getComputedStyle(element).touchAction === 'none')) return
    start = { x: event.clientX, y: event.clientY, offset: 0, lists: ancestors.filter(isScrollable) }
    lastMove = { y: event.clientY, time: event.timeStamp, speed: 0 }
  }

  const handlePointerMove = (event: PointerEvent) => {
    if (!start || !event.isPrimary) return
    const [dx, dy] = [event.clientX - start.x, event.clientY - start.y]
    if (!isDragging) {
      if (Math.hypot(dx, dy) < dragThresholdPx) return
      if (!isDownwards(dx, dy) || start.lists.some((list) => list.scrollTop > 0)) {
        start = undefined
        return
      }
      isDragging = true
      // The drag starts at the sheet's current position, because the sheet may still be moving.
      start.offset = new DOMMatrix(getComputedStyle(sheet).transform).f - dy
      sheet.setPointerCapture(event.pointerId)
      sheet.style.transition = 'none'
    }
    const time = Math.max(event.timeStamp - lastMove.time, 1)
    lastMove = {
      y: event.clientY,
      time: event.timeStamp,
      speed: 0.4 * lastMove.speed + 0.6 * ((event.clientY - lastMove.y) / time),
    }
    const offset = start.offset + dy
    sheet.style.transform = `translateY(${offset > 0 ? offset : -Math.sqrt(-offset)}px)`
  }

  const handlePointerUp = (event: PointerEvent) => {
    if (!event.isPrimary) return
    if (isDragging && start) {
      const offset = start.offset + event.clientY - start.y
      // A finger that rests before it is lifted has no speed.
      const speed = event.timeStamp - lastMove.time > 80 ? 0 : lastMove.speed
      const isFling = speed > minFlingSpeed
      const shouldClose =
        event.type === 'pointerup' && (isFling || (offset > sheet.offsetHeight / 3 && speed >= 0))
      sheet.style.transition = ''
      if (shouldClose) {
        // The sheet continues at the speed at which it was released.
        const remainingMs = (sheet.offsetHeight - offset) / Math.max(speed, minFlingSpeed)
        sheet.style.transitionDuration = `${Math.min(Math.max(remainingMs, 100), 300)}ms`
        close()
      }
      requestAnimationFrame(() => (sheet.style.transform = ''))
      suppressClick()
    }
    start = undefined
    isDragging = false
  }

  // Once the browser has started to scroll, it can't be stopped. So the first movement decides whether the
  // user scrolls or drags the sheet.
  const preventScrolling = (event: TouchEvent) => {
    const touch = event.touches[0]
    if (!event.cancelable || !start || !touch) return
    const isPull =
      isDownwards(touch.clientX - start.x, touch.clientY - start.y) &&
      start.lists.every((list) => list.scrollTop <= 0)
    if (isDragging || isPull) event.preventDefault()
  }

  const controller = new AbortController()
  const { signal } = controller
  sheet.addEventListener('pointerdown', handlePointerDown, { signal })
  sheet.addEventListener('pointermove', handlePointerMove, { signal })
  sheet.addEventListener('pointerup', handlePointerUp, { signal })
  sheet.addEventListener('pointercancel', handlePointerUp, { signal })
  sheet.addEventListener('touchmove', preventScrolling, { signal, passive: false })
  return () => controller.abort()
}

function isDownwards(dx: number, dy: number): boolean {
  return dy > 0 && dy > Math.abs(dx)
}

function ancestorsWithin(sheet: Element, target: Element): Element[] {
  const ancestors = []
  for (let element: Element | null = target; element && element !== sheet; element = element.parentElement)
    ancestors.push(element)
  return ancestors
}

function isScrollable(element: Element): boolean {
  return (
    element.scrollHeight > element.clientHeight && /auto|scroll/.test(getComputedStyle(element).overflowY)
  )
}

/** Ignores the click at the end of a drag, which would otherwise press the button below the finger. */
function suppressClick(): void {
  window.addEventListener('click', stopPropagation, { capture: true, once: true })
  setTimeout(() => window.removeEventListener('click', stopPropagation, { capture: true }))
}

function stopPropagation(event: Event): void {
  event.stopPropagation()
}
