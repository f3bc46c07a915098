import type { Box } from '../../core/models/brick'
import { boxKeyOf, type Highlight } from './highlight-painter'

/**
 * - `map`: darkens the photo around the bricks, which get a thin frame. If some bricks are chosen, the others
 *   are dimmed.
 * - `thumbnail`: same as `map`, for small photos.
 * - `scan`: hides everything except the bricks. Chosen bricks are brighter than the others.
 * - `edit`: frames all bricks. The chosen brick has a green frame and is the only bright one.
 * - `outline`: same frames as `edit`, without darkening the photo.
 */
export type HighlightVariant = 'map' | 'thumbnail' | 'scan' | 'edit' | 'outline'

export function createHighlight(
  variant: HighlightVariant,
  boxes: readonly Box[],
  chosen: readonly Box[],
  zoom: number,
): Highlight {
  const lineWidth = 0.003 - (0.002 * (Math.min(Math.max(zoom, 1), 5) - 1)) / 4
  const chosenKeys = new Set(chosen.map(boxKeyOf))
  if (variant === 'scan') {
    const dimmed = chosen.length > 0 ? 0.3 : 0.5
    const windows = boxes.map((box) => ({ box, reveal: chosenKeys.has(boxKeyOf(box)) ? 1 : dimmed }))
    return { overlayColour: '#000', windows, padding: 0 }
  }
  if (variant === 'map' || variant === 'thumbnail') {
    const width = variant === 'map' ? lineWidth : 0.012
    const windows = boxes.map((box) =>
      chosen.length === 0 || chosenKeys.has(boxKeyOf(box))
        ? { box, reveal: 1, line: { colour: '#d9d9d9', width } }
        : { box, reveal: 0.45 },
    )
    return { overlayColour: 'rgb(9 15 0 / .6)', windows, padding: 1 / 120, merged: true }
  }
  const others = boxes.filter((box) => !chosenKeys.has(boxKeyOf(box)))
  return {
    overlayColour: variant === 'edit' ? 'rgb(0 0 0 / .5)' : 'transparent',
    windows: [
      ...others.map((box) => ({
        box,
        reveal: chosen.length > 0 ? 0 : 1,
        line: { colour: 'rgb(255 255 255 / .5)', width: lineWidth },
      })),
      ...chosen.map((box) => ({ box, reveal: 1, line: { colour: '#00c742', width: 2 * lineWidth } })),
    ],
    padding: lineWidth,
  }
}
