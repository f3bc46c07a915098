export interface PhotoOptions {
  /**
   * Width divided by height. The photo is cropped to this ratio, evenly on both sides. By default, nothing is
   * cropped.
   */
  readonly ratio?: number
  /** In pixels. A narrower photo is enlarged. */
  readonly minWidth?: number
  /** In pixels. A wider photo is scaled down. */
  readonly maxWidth?: number
  /** Number of clockwise quarter turns; negative for counterclockwise ones. */
  readonly quarterTurns?: number
}

/**
 * All values are in pixels. `left` to `cropHeight` describe the section of the photo that is kept. This
 * section is scaled to `width` × `height` and then rotated.
 */
interface PhotoPlan {
  readonly left: number
  readonly top: number
  readonly cropWidth: number
  readonly cropHeight: number
  readonly width: number
  readonly height: number
}

/** Cameras round the width and height of photos. A ratio that differs by less than this needs no cropping. */
const ratioTolerance = 0.001

export function planPhoto(width: number, height: number, options: PhotoOptions): PhotoPlan {
  const { ratio = width / height, minWidth = 0, maxWidth = Infinity } = options
  const hasRatio = Math.abs(width / height - ratio) < ratioTolerance
  const cropWidth = hasRatio ? width : Math.min(width, height * ratio)
  const cropHeight = hasRatio ? height : Math.min(height, width / ratio)
  const resultWidth = Math.round(Math.min(Math.max(cropWidth, minWidth), maxWidth))
  return {
    left: (width - cropWidth) / 2,
    top: (height - cropHeight) / 2,
    cropWidth,
    cropHeight,
    width: resultWidth,
    height: Math.round((resultWidth * cropHeight) / cropWidth),
  }
}
