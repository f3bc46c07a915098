export interface PhotoOptions {
  /** Width by height. What is too much is cut off evenly on both sides. The whole picture is kept without it. */
  readonly ratio?: number
  /** In pixels; a narrower picture is enlarged. */
  readonly leastWidth?: number
  /** In pixels; a wider picture is made smaller. */
  readonly mostWidth?: number
  /** To the right; negative to the left. */
  readonly quarterTurns?: number
}

interface PhotoPlan {
  /** The part of the picture that is kept, in its pixels. */
  readonly left: number
  readonly top: number
  readonly cutWidth: number
  readonly cutHeight: number
  /** Of the result, before it is turned. */
  readonly width: number
  readonly height: number
}

/** Cameras round their sizes: this much off the ratio is no reason to cut anything. */
const tolerance = 0.001

export function planPhoto(width: number, height: number, options: PhotoOptions): PhotoPlan {
  const { ratio = width / height, leastWidth = 0, mostWidth = Infinity } = options
  const isRight = Math.abs(width / height - ratio) < tolerance
  const cutWidth = isRight ? width : Math.min(width, height * ratio)
  const cutHeight = isRight ? height : Math.min(height, width / ratio)
  const resultWidth = Math.round(Math.min(Math.max(cutWidth, leastWidth), mostWidth))
  return {
    left: (width - cutWidth) / 2,
    top: (height - cutHeight) / 2,
    cutWidth,
    cutHeight,
    width: resultWidth,
    height: Math.round((resultWidth * cutHeight) / cutWidth),
  }
}
