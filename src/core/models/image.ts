import type { MediaBodyFragment } from '../api/types.generated'

/** Pixels, of pictures on cards and in lists. */
export const cardWidth = 327

type Media = { readonly main_image?: MediaBodyFragment['main_image'] }

/** The address of the picture; empty when there is none. */
export function imageOf(media: Media | null | undefined): string {
  return media?.main_image?.url ?? ''
}
