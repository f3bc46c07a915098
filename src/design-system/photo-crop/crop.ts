import type { Box } from '../../core/models/brick'

/** Converts a box from fractions of the photo to pixels. */
function boxInPixels(box: Box, photoWidth: number, photoHeight: number): Box {
  return {
    left: box.left * photoWidth,
    top: box.top * photoHeight,
    right: box.right * photoWidth,
    bottom: box.bottom * photoHeight,
  }
}

/**
 * Returns a square crop in pixels that surrounds a box with some padding. At the edge of the photo the crop
 * is cut off. `box`: in fractions of the photo.
 */
export function squareCrop(box: Box, photoWidth: number, photoHeight: number, padding = 20): Box {
  const { left, top, right, bottom } = boxInPixels(box, photoWidth, photoHeight)
  const excessHeight = (bottom - top - (right - left)) / 2
  const marginX = Math.max(excessHeight, 0) + padding
  const marginY = Math.max(-excessHeight, 0) + padding
  return {
    left: Math.max(left - marginX, 0),
    top: Math.max(top - marginY, 0),
    right: Math.min(right + marginX, photoWidth),
    bottom: Math.min(bottom + marginY, photoHeight),
  }
}

/**
 * Enlarges a crop by `margin` on all sides. At the edge of the photo the crop is moved inwards instead of
 * being cut off. All values are in pixels.
 */
export function expandCrop(crop: Box, margin: number, photoWidth: number, photoHeight: number): Box {
  const [left, right] = expandRange(crop.left, crop.right, margin, photoWidth)
  const [top, bottom] = expandRange(crop.top, crop.bottom, margin, photoHeight)
  return { left, top, right, bottom }
}

function expandRange(start: number, end: number, margin: number, limit: number): [number, number] {
  const size = end - start + 2 * margin
  if (start - margin < 0) return [0, size]
  if (end + margin > limit) return [limit - size, limit]
  return [start - margin, end + margin]
}

/**
 * Returns the position of a box in fractions of a crop. `box`: in fractions of the photo. `crop`: in pixels.
 */
export function boxInCrop(box: Box, crop: Box, photoWidth: number, photoHeight: number): Box {
  const { left, top, right, bottom } = boxInPixels(box, photoWidth, photoHeight)
  const cropWidth = crop.right - crop.left
  const cropHeight = crop.bottom - crop.top
  return {
    left: (left - crop.left) / cropWidth,
    top: (top - crop.top) / cropHeight,
    right: (right - crop.left) / cropWidth,
    bottom: (bottom - crop.top) / cropHeight,
  }
}
