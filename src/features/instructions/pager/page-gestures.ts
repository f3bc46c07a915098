import { MotionToken, prefersReducedMotion } from '../../../design-system'
import {
  measurePinch,
  type Point,
  doubleTapScale,
  type Transform,
  wheelZoomFactor,
  identity,
  zoomAround,
} from '../../../design-system/pinch-zoom/transform'

interface PageGesturesOptions {
  /** Element that receives the touches. */
  readonly frame: HTMLElement
  /** Contains the pages side by side, each as wide as the frame. */
  readonly track: HTMLElement
  readonly count: number
  /** Returns the element that is enlarged when the user zooms in on a page. */
  readonly contentOf: (page: number) => HTMLElement | null
  /** Whether the user can't swipe to another page while the current one is enlarged. */
  readonly isLockedByZoom: boolean
  readonly onPageChange: (page: number) => void
  readonly onTap: () => void
  readonly onZoom: (scale: number) => void
}

/** Maximum time between the two taps of a double tap. */
const doubleTapMs = 280
/** Movement up to which a touch still counts as a tap, because a finger is never completely still. */
const maxTapMovementPx = 8
/** Share of the page's width that a slow swipe must cover to turn the page. */
const minSwipeShare = 0.25
/** Speed from which even a short swipe turns the page, in pixels per millisecond. */
const minSwipeSpeed = 0.35

/**
 * Handles swiping, pinching and tapping on pages that are side by side. A swipe on an enlarged page pans it
 * first, and shows the next page only at its edge. The styles are set directly on the elements, so that React
 * doesn't render while a finger moves.
 */
export class PageGestures {
  readonly #options: PageGesturesOptions
  readonly #fingers = new Map<number, Point>()
  readonly #abortController = new AbortController()
  #page: number
  #transform = identity
  /** How far the pages are shifted from their resting position, in pixels. */
  #offset = 0
  #gestureStart = {
    transform: identity,
    offset: 0,
    centre: { x: 0, y: 0 },
    middle: { x: 0, y: 0 },
    distance: 1,
  }
  #tapStartedAt = 0
  #isTap = false
  /** Whether the gesture was a pinch. The speed of its last finger doesn't turn the page. */
  #isAfterPinch = false
  #lastTap = 0
  #tapTimer: ReturnType<typeof setTimeout> | undefined
  /** The last few movements, for calculating the speed. */
  #moves: { x: number; time: number }[] = []

  constructor(options: PageGesturesOptions, page: number) {
    this.#options = options
    this.#page = page
    this.#applyTransform(identity, false)
    this.#positionPages(false)
    // When the user returns to the instructions, the caller may still have the scale of an enlarged page.
    options.onZoom(1)
    const { frame } = options
    const { signal } = this.#abortController
    frame.addEventListener('pointerdown', this.#onPointerDown, { signal })
    frame.addEventListener('pointermove', this.#onPointerMove, { signal })
    frame.addEventListener('pointerup', this.#onPointerUp, { signal })
    frame.addEventListener('pointercancel', this.#onPointerUp, { signal })
    frame.addEventListener('wheel', this.#onWheel, { signal, passive: false })
    // Prevents native scrolling. After a quick swipe, its momentum would make the browser ignore the next
    // tap.
    frame.addEventListener('touchmove', (event) => event.preventDefault(), { signal, passive: false })
    // After turning the phone, an enlarged page could lie outside the screen.
    let width = frame.clientWidth
    const resizeObserver = new ResizeObserver(() => {
      if (frame.clientWidth !== width) this.#zoomAt(this.#centre(), 1, false)
      width = frame.clientWidth
    })
    resizeObserver.observe(frame)
    signal.addEventListener('abort', () => resizeObserver.disconnect())
  }

  stop(): void {
    this.#abortController.abort()
    clearTimeout(this.#tapTimer)
  }

  /** Slides to another page and resets the zoom of the previous one. */
  show(page: number): void {
    if (page === this.#page) return
    this.#applyTransform(identity, true)
    this.#page = page
    this.#offset = 0
    this.#positionPages(true)
    this.#options.onZoom(1)
  }

  readonly #onPointerDown = (event: PointerEvent) => {
    if (event.button !== 0) return
    const { frame } = this.#options
    frame.setPointerCapture(event.pointerId)
    this.#fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    this.#isTap = this.#fingers.size === 1
    this.#isAfterPinch = !this.#isTap
    if (this.#isTap) {
      this.#tapStartedAt = event.timeStamp
      this.#moves = []
      this.#stopTransition()
    }
    this.#startGesture()
  }

  readonly #onPointerMove = (event: PointerEvent) => {
    if (!this.#fingers.has(event.pointerId)) return
    this.#fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    const { middle, distance } = measurePinch([...this.#fingers.values()])
    const { transform, offset, centre, middle: from, distance: fromDistance } = this.#gestureStart
    const movement = { x: middle.x - from.x, y: middle.y - from.y }
    if (this.#isTap && Math.hypot(movement.x, movement.y) < maxTapMovementPx) return
    this.#isTap = false

    // The point between the fingers stays in place while zooming.
    const focus = { x: from.x - centre.x, y: from.y - centre.y }
    const { scale, x, y } = zoomAround(transform, (transform.scale * distance) / fromDistance, focus)
    const targetPan = { x: x + movement.x, y: y + movement.y }
    this.#applyTransform({ ...this.#clampPan(targetPan, scale), scale }, false)

    const remainingOffset = offset + targetPan.x - this.#transform.x
    const isPinch = this.#fingers.size > 1
    if (isPinch || (this.#options.isLockedByZoom && scale > 1)) this.#offset = 0
    else this.#offset = this.#isPastEnd(remainingOffset) ? remainingOffset / 3 : remainingOffset
    this.#positionPages(false)
    this.#moves = [...this.#moves.slice(-4), { x: middle.x, time: event.timeStamp }]
  }

  readonly #onPointerUp = (event: PointerEvent) => {
    if (!this.#fingers.delete(event.pointerId)) return
    // If one finger stays after a pinch, it starts a new gesture from its current position.
    if (this.#fingers.size) return this.#startGesture()
    if (this.#isTap && event.type === 'pointerup') this.#handleTap(event)
    this.#finishSwipe(event.timeStamp)
    this.#options.onZoom(this.#transform.scale)
  }

  readonly #onWheel = (event: WheelEvent) => {
    event.preventDefault()
    this.#zoomAt(
      { x: event.clientX, y: event.clientY },
      this.#transform.scale * wheelZoomFactor(event),
      false,
    )
  }

  #startGesture(): void {
    this.#gestureStart = {
      transform: this.#transform,
      offset: this.#offset,
      centre: this.#centre(),
      ...measurePinch([...this.#fingers.values()]),
    }
  }

  #handleTap({ clientX: x, clientY: y, timeStamp }: PointerEvent): void {
    if (timeStamp - this.#tapStartedAt > doubleTapMs) return
    clearTimeout(this.#tapTimer)
    if (timeStamp - this.#lastTap < doubleTapMs) {
      this.#lastTap = 0
      this.#zoomAt({ x, y }, this.#transform.scale > 1 ? 1 : doubleTapScale, true)
      return
    }
    this.#lastTap = timeStamp
    this.#tapTimer = setTimeout(() => this.#options.onTap(), doubleTapMs)
  }

  #zoomAt(point: Point, targetScale: number, isAnimated: boolean): void {
    const centre = this.#centre()
    const focus = { x: point.x - centre.x, y: point.y - centre.y }
    const { scale, ...pan } = zoomAround(this.#transform, targetScale, focus)
    this.#applyTransform({ ...this.#clampPan(pan, scale), scale }, isAnimated)
    this.#options.onZoom(scale)
  }

  /** Called when the last finger is lifted. Turns the page, or slides it back. */
  #finishSwipe(time: number): void {
    const [first, last] = [this.#moves[0], this.#moves.at(-1)]
    const isMoving = first && last && last.time > first.time && time - last.time < 50
    const speed = isMoving ? (last.x - first.x) / (last.time - first.time) : 0
    const isFast = !this.#isAfterPinch && Math.abs(speed) > minSwipeSpeed
    // A touch can stop an animation halfway, so the pages may already be shifted when it begins. Only the
    // movement since then counts.
    const movement = this.#offset - this.#gestureStart.offset
    const isFar = Math.abs(movement) > this.#options.frame.clientWidth * minSwipeShare
    // A quick movement back at the end cancels the swipe.
    const isSwipe = isFast ? movement * speed > 0 : isFar
    const distance = isSwipe ? movement : 0
    const page = this.#page - Math.sign(distance)
    if (page !== this.#page && page >= 0 && page < this.#options.count) {
      this.show(page)
      this.#options.onPageChange(page)
    } else if (this.#offset) {
      this.#offset = 0
      this.#positionPages(true)
    }
  }

  #isPastEnd(offset: number): boolean {
    return offset > 0 ? this.#page === 0 : this.#page === this.#options.count - 1
  }

  /** Limits panning, so that an enlarged page always covers the area of its normal size. */
  #clampPan({ x, y }: Point, scale: number): Point {
    const content = this.#options.contentOf(this.#page)
    const maxX = ((content?.offsetWidth ?? 0) * (scale - 1)) / 2
    const maxY = ((content?.offsetHeight ?? 0) * (scale - 1)) / 2
    return { x: Math.min(Math.max(x, -maxX), maxX), y: Math.min(Math.max(y, -maxY), maxY) }
  }

  /**
   * Returns the centre of the page's content at its normal size. Adds up the offsets, because
   * `getBoundingClientRect` would return the enlarged size.
   */
  #centre(): Point {
    const { frame, contentOf } = this.#options
    const content = contentOf(this.#page)
    const { left, top } = frame.getBoundingClientRect()
    let x = left + (content?.offsetWidth ?? 0) / 2
    let y = top + (content?.offsetHeight ?? 0) / 2
    for (
      let element: Element | null = content;
      element instanceof HTMLElement;
      element = element.offsetParent
    ) {
      if (element.dataset.page) break
      x += element.offsetLeft
      y += element.offsetTop
    }
    return { x, y }
  }

  #applyTransform(transform: Transform, isAnimated: boolean): void {
    this.#transform = transform
    const content = this.#options.contentOf(this.#page)
    if (!content) return
    const { x, y, scale } = transform
    this.#options.frame.toggleAttribute('data-under-panel', scale > 1)
    content.style.transition = isAnimated ? transformTransition() : 'none'
    content.style.transform = scale === 1 ? '' : `translate(${x}px, ${y}px) scale(${scale})`
  }

  #positionPages(isAnimated: boolean): void {
    const { track } = this.#options
    track.style.transition = isAnimated ? transformTransition() : 'none'
    track.style.transform = `translateX(calc(${-100 * this.#page}% + ${this.#offset}px))`
  }

  /** Stops the pages where they are, because the user has touched them during an animation. */
  #stopTransition(): void {
    const { track, frame } = this.#options
    const x = new DOMMatrix(getComputedStyle(track).transform).m41
    this.#offset = x + frame.clientWidth * this.#page
    if (Math.abs(this.#offset) < 1) this.#offset = 0
    this.#positionPages(false)
  }
}

function transformTransition(): string {
  const { duration, easing } = MotionToken.medium
  return prefersReducedMotion() ? 'none' : `transform ${duration}ms ${easing}`
}
