import sharp from 'sharp'

/** The photo can't be read: broken, empty, too large or no picture. */
export class UnreadablePhoto extends Error {
  override readonly name = 'UnreadablePhoto'
}

export interface Pixels {
  /** Red, green and blue, row by row. */
  readonly data: Uint8Array
  readonly width: number
  readonly height: number
}

const longSide = 1600
const mostBytes = 30_000_000
const mostPixels = 50_000_000
const formats = ['jpeg', 'png', 'webp', 'heif']

/** The upright photo in the size that the networks know. */
export async function readPhoto(photo: Uint8Array): Promise<Pixels> {
  if (photo.length === 0) throw new UnreadablePhoto('The photo is empty')
  if (photo.length > mostBytes) throw new UnreadablePhoto('The photo is larger than 30 MB')
  try {
    const picture = sharp(photo, { limitInputPixels: mostPixels, failOn: 'error' })
    const { format } = await picture.metadata()
    if (!formats.includes(format)) throw new UnreadablePhoto(`${format} is no format for photos`)
    const { data, info } = await picture
      .rotate()
      .resize(longSide, longSide, { fit: 'inside' })
      .flatten()
      .toColourspace('srgb')
      .removeAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true })
    return { data, width: info.width, height: info.height }
  } catch (error) {
    if (error instanceof UnreadablePhoto) throw error
    throw new UnreadablePhoto('The photo is broken or has more than 50 megapixels', { cause: error })
  }
}
