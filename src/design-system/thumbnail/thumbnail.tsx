import type { ReactNode } from 'react'
import { Pressable } from '../pressable/pressable'
import styles from './thumbnail.module.css'

interface ThumbnailProps {
  /** Accessible name. Says what the tap shows. */
  label: string
  shape?: 'tall' | 'wide' | 'square'
  onTap: () => void
  /** Positions the thumbnail. */
  className?: string
  /** Picture that fills the thumbnail. */
  children: ReactNode
}

/** Small preview of another view, in a corner of the current one. A tap swaps the two. */
export function Thumbnail({ label, shape = 'tall', onTap, className, children }: ThumbnailProps) {
  return (
    <Pressable
      className={[styles.thumbnail, styles[shape], className].filter(Boolean).join(' ')}
      aria-label={label}
      // Ignores the second tap of a double tap, which would undo the first one.
      onClick={({ detail }) => detail < 2 && onTap()}
    >
      {children}
    </Pressable>
  )
}
