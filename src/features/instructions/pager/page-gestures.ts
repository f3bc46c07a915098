import { MotionToken, prefersReducedMotion } from '../../../design-system'
import {
  pinchOf,
  type Point,
  doubleTapScale,
  type Transform,
  wheelZoomFactor,
  identity,
  zoomAround,
} from '../../../design-system/pinch-zoom/transform'

interface PageGesturesOptions {
  /** Takes the touches. */
  readonly frame: HTMLElement
  /** Holds the pages side by side, each as wide as the frame. */
  readonly track: HTMLElement
  readonly count: number
  /** What is enlarged of a page. */
  readonly contentOf: (page: number) => HTMLElement | null
  /** An enlarged page stays until it is small again. */
  readonly isLockedByZoom: boolean
  readonly onPageChange: (page: number) => void
  readonly onTap: () => void
  readonly onZoom: (scale: number) => void
}

/** In milliseconds, between the two taps of a double tap. */
const doubleTapMs = 280
/** In pixels; a finger is never still. */
const maxTapMovementPx = 8
/** The share of its width that a page must be moved, or the speed in pixels a millisecond, to be turned. */
const minSwipeShare = 0.25
const minSwipeSpeed = 0.35

/**
 * Swiping, pinching and tapping on pages that lie side by side. An enlarged page is moved first; at its edge the next
 * one comes in. All of it happens on the elements themselves, so that nothing is drawn anew while a finger moves.
 */
export class PageGestures {
  readonly #options: PageGesturesOptions
  readonly #fingers = new Map<number, Point>()
  readonly #ended = new AbortController()
  #page: number
  #view = identity
  /** How far the pages are moved aside. */
  #offset = 0
  #start = { view: identity, offset: 0, centre: { x: 0, y: 0 }, middle: { x: 0, y: 0 }, distance: 1 }
  #downAt = 0
  #isTap = false
  #lastTap = 0
  #tapTimer: ReturnType<typeof setTimeout> | undefined
  /** The last moves, to know the speed. */
  #moves: { x: number; time: number }[] = []

  constructor(parts: PageGesturesOptions, page: number) {
    this.#options = parts
    this.#page = page
    this.#applyTransform(identity, false)
    this.#placePages(false)
    const { frame } = parts
    const { signal } = this.#ended
    frame.addEventListener('pointerdown', this.#down, { signal })
    frame.addEventListener('pointermove', this.#move, { signal })
    frame.addEventListener('pointerup', this.#up, { signal })
    frame.addEventListener('pointercancel', this.#up, { signal })
    frame.addEventListener('wheel', this.#wheel, { signal, passive: false })
    // Else the browser takes a quick swipe for a throw, and the next tap for the hand that stops it.
    frame.addEventListener('touchmove', (event) => event.preventDefault(), { signal, passive: false })
  }

  stop(): void {
    this.#ended.abort()
    clearTimeout(this.#tapTimer)
  }

  /** The new page glides in; the one before is whole again when it is next seen. */
  show(page: number): void {
    if (page === this.#page) return
    this.#applyTransform(identity, true)
    this.#page = page
    this.#offset = 0
    this.#placePages(true)
  }

  readonly #down = (event: PointerEvent) => {
    if (event.button !== 0) return
    const { frame } = this.#options
    frame.setPointerCapture(event.pointerId)
    this.#fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    this.#isTap = this.#fingers.size === 1
    if (this.#isTap) {
      this.#downAt = event.timeStamp
      this.#moves = []
      this.#stopTransition()
    }
    this.#begin()
  }

  readonly #move = (event: PointerEvent) => {
    if (!this.#fingers.has(event.pointerId)) return
    this.#fingers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    const { middle, distance } = pinchOf([...this.#fingers.values()])
    const { view, offset, centre, middle: from, distance: fromDistance } = this.#start
    const moved = { x: middle.x - from.x, y: middle.y - from.y }
    if (this.#isTap && Math.hypot(moved.x, moved.y) < maxTapMovementPx) return
    this.#isTap = false

    // What lies between the fingers stays between them.
    const between = { x: from.x - centre.x, y: from.y - centre.y }
    const { scale, x, y } = zoomAround(view, (view.scale * distance) / fromDistance, between)
    const wanted = { x: x + moved.x, y: y + moved.y }
    this.#applyTransform({ ...this.#clampPan(wanted, scale), scale }, false)

    const rest = offset + wanted.x - this.#view.x
    const isPinch = this.#fingers.size > 1
    if (isPinch || (this.#options.isLockedByZoom && scale > 1)) this.#offset = 0
    else this.#offset = this.#isEnd(rest) ? rest / 3 : rest
    this.#placePages(false)
    this.#moves = [...this.#moves.slice(-4), { x: middle.x, time: event.timeStamp }]
  }

  readonly #up = (event: PointerEvent) => {
    if (!this.#fingers.delete(event.pointerId)) return
    // The finger that stays goes on from here.
    if (this.#fingers.size) return this.#begin()
    if (this.#isTap && event.type === 'pointerup') this.#tapped(event)
    this.#settle(event.timeStamp)
    this.#options.onZoom(this.#view.scale)
  }

  readonly #wheel = (event: WheelEvent) => {
    event.preventDefault()
    this.#zoomAt({ x: event.clientX, y: event.clientY }, this.#view.scale * wheelZoomFactor(event), false)
  }

  #begin(): void {
    this.#start = {
      view: this.#view,
      offset: this.#offset,
      centre: this.#centre(),
      ...pinchOf([...this.#fingers.values()]),
    }
  }

  #tapped({ clientX: x, clientY: y, timeStamp }: PointerEvent): void {
    if (timeStamp - this.#downAt > doubleTapMs) return
    clearTimeout(this.#tapTimer)
    if (timeStamp - this.#lastTap < doubleTapMs) {
      this.#lastTap = 0
      this.#zoomAt({ x, y }, this.#view.scale > 1 ? 1 : doubleTapScale, true)
      return
    }
    this.#lastTap = timeStamp
    this.#tapTimer = setTimeout(() => this.#options.onTap(), doubleTapMs)
  }

  #zoomAt(point: Point, wanted: number, isGlide: boolean): void {
    const centre = this.#centre()
    const at = { x: point.x - centre.x, y: point.y - centre.y }
    const { scale, ...place } = zoomAround(this.#view, wanted, at)
    this.#applyTransform({ ...this.#clampPan(place, scale), scale }, isGlide)
    this.#options.onZoom(scale)
  }

  /** The finger has left: the page is turned, or comes back. */
  #settle(time: number): void {
    const [first, last] = [this.#moves[0], this.#moves.at(-1)]
    const isMoving = first && last && last.time > first.time && time - last.time < 50
    const speed = isMoving ? (last.x - first.x) / (last.time - first.time) : 0
    const isFast = Math.abs(speed) > minSwipeSpeed
    // Only this finger's own way counts, not what was left to glide when it came down. Who moves back again stays.
    const moved = this.#offset - this.#start.offset
    const isFar = Math.abs(moved) > this.#options.frame.clientWidth * minSwipeShare
    const isMeant = isFast ? moved * speed > 0 : isFar
    const way = isMeant ? moved : 0
    const page = this.#page - Math.sign(way)
    if (page !== this.#page && page >= 0 && page < this.#options.count) {
      this.show(page)
      this.#options.onPageChange(page)
    } else if (this.#offset) {
      this.#offset = 0
      this.#placePages(true)
    }
  }

  #isEnd(offset: number): boolean {
    return offset > 0 ? this.#page === 0 : this.#page === this.#options.count - 1
  }

  /** An enlarged page covers at least the place that it has when it is whole. */
  #clampPan({ x, y }: Point, scale: number): Point {
    const content = this.#options.contentOf(this.#page)
    const maxX = ((content?.offsetWidth ?? 0) * (scale - 1)) / 2
    const maxY = ((content?.offsetHeight ?? 0) * (scale - 1)) / 2
    return { x: Math.min(Math.max(x, -maxX), maxX), y: Math.min(Math.max(y, -maxY), maxY) }
  }

  /** Of the page's content, where it is when it is whole. */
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

  #applyTransform(view: Transform, isGlide: boolean): void {
    this.#view = view
    const content = this.#options.contentOf(this.#page)
    if (!content) return
    const { x, y, scale } = view
    this.#options.frame.toggleAttribute('data-beneath', scale > 1)
    content.style.transition = isGlide ? glide() : 'none'
    content.style.transform = scale === 1 ? '' : `translate(${x}px, ${y}px) scale(${scale})`
  }

  #placePages(isGlide: boolean): void {
    const { track } = this.#options
    track.style.transition = isGlide ? glide() : 'none'
    track.style.transform = `translateX(calc(${-100 * this.#page}% + ${this.#offset}px))`
  }

  /** A finger that comes down while the pages still glide takes hold of them where they are. */
  #stopTransition(): void {
    const { track, frame } = this.#options
    const x = new DOMMatrix(getComputedStyle(track).transform).m41
    this.#offset = x + frame.clientWidth * this.#page
    if (Math.abs(this.#offset) < 1) this.#offset = 0
    this.#placePages(false)
  }
}

function glide(): string {
  const { duration, easing } = MotionToken.medium
  return prefersReducedMotion() ? 'none' : `transform ${duration}ms ${easing}`
}
