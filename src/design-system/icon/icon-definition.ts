import type { LucideIcon } from 'lucide-react'

export interface IconDefinition {
  /** One of Lucide's, or the text of an SVG file of our own. */
  readonly picture: LucideIcon | string
  readonly filled?: boolean
  /** When the screen gives none; else the text's colour. */
  readonly colour?: string
  /** 24 when absent; [width, height] for slim ones, which take less room without shrinking the drawing. */
  readonly size?: number | readonly [number, number]
}
