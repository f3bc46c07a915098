import type { ReactNode } from 'react'
import { Pressable } from '../pressable/pressable'
import styles from './thumbnail.module.css'

interface ThumbnailProps {
  /** What a tap shows, for a screen reader. */
  label: string
  shape?: 'tall' | 'wide' | 'square'
  onTap: () => void
  /** Places it. */
  className?: string
  /** A picture that fills it. */
  children: ReactNode
}

/** What the other view shows, small at the corner of this one. A tap changes places. */
export function Thumbnail({ label, shape = 'tall', onTap, className, children }: ThumbnailProps) {
  return (
    <Pressable
      className={[styles.thumbnail, styles[shape], className].filter(Boolean).join(' ')}
      aria-label={label}
      // The second tap of a double one meets the thumbnail of the view that the first has opened.
      onClick={({ detail }) => detail < 2 && onTap()}
    >
      {children}
    </Pressable>
  )
}
