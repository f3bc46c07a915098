export interface PhotoOptions {
  /** Width by height. What is too much is cut off evenly on both sides. The whole picture is kept without it. */
  readonly ratio?: number
  /** In pixels; a narrower picture is enlarged. */
  readonly minWidth?: number
  /** In pixels; a wider picture is made smaller. */
  readonly maxWidth?: number
  /** To the right; negative to the left. */
  readonly quarterTurns?: number
}

interface PhotoPlan {
  /** The part of the picture that is kept, in its pixels. */
  readonly left: number
  readonly top: number
  readonly cropWidth: number
  readonly cropHeight: number
  /** Of the result, before it is turned. */
  readonly width: number
  readonly height: number
}

/** Cameras round their sizes: this much off the ratio is no reason to cut anything. */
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
