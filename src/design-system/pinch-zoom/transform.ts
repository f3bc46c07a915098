export interface Point {
  readonly x: number
  readonly y: number
}

/** Offset in pixels and scale of an element whose transform origin is its top left corner. */
export interface Transform extends Point {
  readonly scale: number
}

export const identity: Transform = { x: 0, y: 0, scale: 1 }
export const doubleTapScale = 2.5
const maxScale = 5

/**
 * Returns the point midway between two fingers, and their distance. For a single finger, the distance is 1.
 */
export function measurePinch([first, second = first]: readonly Point[]): { middle: Point; distance: number } {
  if (!first || !second) throw new Error('A pinch needs at least one finger')
  return {
    middle: { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 },
    distance: Math.max(1, Math.hypot(first.x - second.x, first.y - second.y)),
  }
}

/** Changes the scale without moving the content at `fixedPoint`. */
export function zoomAround(transform: Transform, targetScale: number, fixedPoint: Point): Transform {
  const scale = Math.min(Math.max(targetScale, 1), maxScale)
  const ratio = scale / transform.scale
  return {
    x: fixedPoint.x - (fixedPoint.x - transform.x) * ratio,
    y: fixedPoint.y - (fixedPoint.y - transform.y) * ratio,
    scale,
  }
}

/**
 * Returns the factor by which the scale changes. Browsers report a pinch on a trackpad as a wheel event with
 * `ctrlKey`.
 */
export function wheelZoomFactor({ deltaY, ctrlKey }: WheelEvent): number {
  return Math.exp(-deltaY * (ctrlKey ? 0.01 : 0.002))
}
