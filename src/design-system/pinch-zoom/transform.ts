export interface Point {
  readonly x: number
  readonly y: number
}

/** How something is seen: moved by so many pixels from its place, and enlarged round a point that stays. */
export interface Transform extends Point {
  readonly scale: number
}

export const identity: Transform = { x: 0, y: 0, scale: 1 }
export const doubleTapScale = 2.5
const maxScale = 5

/** The middle of one or two fingers, and how far they are apart. */
export function pinchOf([first, second = first]: readonly Point[]): { middle: Point; distance: number } {
  if (!first || !second) throw new Error('No finger is there')
  return {
    middle: { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 },
    distance: Math.max(1, Math.hypot(first.x - second.x, first.y - second.y)),
  }
}

/** What lies at `at`, counted from the point that stays, is there afterwards too. */
export function zoomAround(transform: Transform, targetScale: number, fixedPoint: Point): Transform {
  const scale = Math.min(Math.max(targetScale, 1), maxScale)
  const ratio = scale / transform.scale
  return {
    x: fixedPoint.x - (fixedPoint.x - transform.x) * ratio,
    y: fixedPoint.y - (fixedPoint.y - transform.y) * ratio,
    scale,
  }
}

/** A trackpad's pinch comes as a wheel with the control key. */
export function wheelZoomFactor({ deltaY, ctrlKey }: WheelEvent): number {
  return Math.exp(-deltaY * (ctrlKey ? 0.01 : 0.002))
}
