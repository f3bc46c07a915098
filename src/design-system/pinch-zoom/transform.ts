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
export function pinchOf([one, two = one]: readonly Point[]): { middle: Point; distance: number } {
  if (!one || !two) throw new Error('No finger is there')
  return {
    middle: { x: (one.x + two.x) / 2, y: (one.y + two.y) / 2 },
    distance: Math.max(1, Math.hypot(one.x - two.x, one.y - two.y)),
  }
}

/** What lies at `at`, counted from the point that stays, is there afterwards too. */
export function zoomAround(view: Transform, wanted: number, at: Point): Transform {
  const scale = Math.min(Math.max(wanted, 1), maxScale)
  const grown = scale / view.scale
  return { x: at.x - (at.x - view.x) * grown, y: at.y - (at.y - view.y) * grown, scale }
}

/** A trackpad's pinch comes as a wheel with the control key. */
export function wheelZoomFactor({ deltaY, ctrlKey }: WheelEvent): number {
  return Math.exp(-deltaY * (ctrlKey ? 0.01 : 0.002))
}
