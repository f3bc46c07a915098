import type { ImageBodyFragment, MediaBodyFragment } from '../api/types.generated'

/** Pixels, of pictures on cards and in lists. */
export const cardWidth = 327

type Media = Partial<Pick<MediaBodyFragment, 'main_image' | 'image_preview'>>

/** The address of the picture; empty when there is none. */
export function imageUrlOf(media: Media | null | undefined): string {
  return media?.main_image?.url ?? ''
}

/** The same for a thumbnail: the main image of a scan is always the whole photo. */
export function previewUrlOf(media: Media | null | undefined): string {
  return media?.image_preview?.url ?? ''
}

export interface Picture {
  readonly imageUrl: string
  readonly width: number
  readonly height: number
}

/** Of a picture whose size isn't known. */
const defaultSidePx = 1200

export function toPicture(image: ImageBodyFragment | null | undefined): Picture {
  return {
    imageUrl: image?.url ?? '',
    width: image?.width || defaultSidePx,
    height: image?.height || defaultSidePx,
  }
}
