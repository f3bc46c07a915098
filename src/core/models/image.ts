import type { MediaBodyFragment } from '../api/types.generated'

type Media = { readonly main_image?: MediaBodyFragment['main_image'] }

/** The address of the picture; empty when there is none. */
export function imageOf(media: Media | null | undefined): string {
  return media?.main_image?.url ?? ''
}
