import type { ImageBodyFragment, MediaBodyFragment } from '../api/types.generated'

/** Width in pixels in which to request pictures for cards and lists. */
export const cardWidthPx = 327

type Media = Partial<Pick<MediaBodyFragment, 'main_image' | 'image_preview'>>

/** Returns the URL of the picture; empty if there is none. */
export function imageUrlOf(media: Media | null | undefined): string {
  return media?.main_image?.url ?? ''
}

/**
 * Returns the URL of a thumbnail. Use this for scans, whose main image always has the size of the original
 * photo.
 */
export function previewUrlOf(media: Media | null | undefined): string {
  return media?.image_preview?.url ?? ''
}

export interface Picture {
  readonly imageUrl: string
  readonly width: number
  readonly height: number
}

/** Width and height of a picture whose size is unknown. */
const defaultSidePx = 1200

export function toPicture(image: ImageBodyFragment | null | undefined): Picture {
  return {
    imageUrl: image?.url ?? '',
    width: image?.width || defaultSidePx,
    height: image?.height || defaultSidePx,
  }
}
