import type { LucideIcon } from 'lucide-react'

export interface IconDefinition {
  /** Icon from Lucide, or the source of one of our own SVG files. */
  readonly picture: LucideIcon | string
  readonly filled?: boolean
  /** Colour unless the `Icon` sets another one. Default: the text colour. */
  readonly colour?: string
  /**
   * Size in pixels, 24 by default. For slim icons, [width, height] cuts off the empty sides of the picture
   * without shrinking it.
   */
  readonly size?: number | readonly [number, number]
}
