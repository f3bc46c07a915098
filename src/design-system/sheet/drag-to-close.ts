/** Thrown faster than this (pixels a millisecond), a sheet closes however little it has moved. */
const minFlingSpeed = 0.4
/** Pixels until a press becomes a drag. */
const dragThresholdPx = 6

/**
 * Lets a sheet be drawn down by finger or mouse. It sticks to the finger, can be caught while it still moves, gives
 * way a little upwards, and leaves lists inside it their own scrolling until they stand at their top.
 */
export function dragToClose(sheet: HTMLElement, close: () => void): () => void {
  let start: { x: number; y: number; offset: number; lists: Element[] } | undefined
  let isDragging = false
  let last = { y: 0, time: 0, speed: 0 }

  const down = (event: PointerEvent) => {
    if (!event.isPrimary || event.button !== 0) return
    const target = event.target as Element
    if (event.pointerType === 'mouse' && target.closest('input, textarea, [draggable=true]')) return
    const between = ancestorsWithin(sheet, target)
    // What has gestures of its own, such as a photo that can be moved, keeps them.
    if (between.some((element) => getComputedStyle(element).touchAction === 'none')) return
    start = { x: event.clientX, y: event.clientY, offset: 0, lists: between.filter(scrolls) }
    last = { y: event.clientY, time: event.timeStamp, speed: 0 }
  }

  const move = (event: PointerEvent) => {
    if (!start || !event.isPrimary) return
    const [dx, dy] = [event.clientX - start.x, event.clientY - start.y]
    if (!isDragging) {
      if (Math.hypot(dx, dy) < dragThresholdPx) return
      if (!isDownwards(dx, dy) || start.lists.some((list) => list.scrollTop > 0)) {
        start = undefined
        return
      }
      isDragging = true
      // Where it stands now, if it was caught on its way.
      start.offset = new DOMMatrix(getComputedStyle(sheet).transform).f - dy
      sheet.setPointerCapture(event.pointerId)
      sheet.style.transition = 'none'
    }
    const time = Math.max(event.timeStamp - last.time, 1)
    last = {
      y: event.clientY,
      time: event.timeStamp,
      speed: 0.4 * last.speed + 0.6 * ((event.clientY - last.y) / time),
    }
    const offset = start.offset + dy
    sheet.style.transform = `translateY(${offset > 0 ? offset : -Math.sqrt(-offset)}px)`
  }

  const up = (event: PointerEvent) => {
    if (!event.isPrimary) return
    if (isDragging && start) {
      const offset = start.offset + event.clientY - start.y
      const speed = event.timeStamp - last.time > 80 ? 0 : last.speed
      const isThrown = speed > minFlingSpeed
      const closes =
        event.type === 'pointerup' && (isThrown || (offset > sheet.offsetHeight / 3 && speed >= 0))
      sheet.style.transition = ''
      if (closes) {
        // The rest of the way takes as long as the throw would need.
        const rest = (sheet.offsetHeight - offset) / Math.max(speed, minFlingSpeed)
        sheet.style.transitionDuration = `${Math.min(Math.max(rest, 100), 300)}ms`
        close()
      }
      requestAnimationFrame(() => (sheet.style.transform = ''))
      swallowClick()
    }
    start = undefined
    isDragging = false
  }

  // A browser that has begun to scroll can't be stopped, so the first movement decides.
  const keepFromScrolling = (event: TouchEvent) => {
    const touch = event.touches[0]
    if (!event.cancelable || !start || !touch) return
    const isPull =
      isDownwards(touch.clientX - start.x, touch.clientY - start.y) &&
      start.lists.every((list) => list.scrollTop <= 0)
    if (isDragging || isPull) event.preventDefault()
  }

  const ended = new AbortController()
  const { signal } = ended
  sheet.addEventListener('pointerdown', down, { signal })
  sheet.addEventListener('pointermove', move, { signal })
  sheet.addEventListener('pointerup', up, { signal })
  sheet.addEventListener('pointercancel', up, { signal })
  sheet.addEventListener('touchmove', keepFromScrolling, { signal, passive: false })
  return () => ended.abort()
}

function isDownwards(dx: number, dy: number): boolean {
  return dy > 0 && dy > Math.abs(dx)
}

function ancestorsWithin(sheet: Element, target: Element): Element[] {
  const found = []
  for (let element: Element | null = target; element && element !== sheet; element = element.parentElement)
    found.push(element)
  return found
}

function scrolls(element: Element): boolean {
  return (
    element.scrollHeight > element.clientHeight && /auto|scroll/.test(getComputedStyle(element).overflowY)
  )
}

/** A drag that ends on a button hasn't pressed it. */
function swallowClick(): void {
  window.addEventListener('click', stop, { capture: true, once: true })
  setTimeout(() => window.removeEventListener('click', stop, { capture: true }))
}

function stop(event: Event): void {
  event.stopPropagation()
}
