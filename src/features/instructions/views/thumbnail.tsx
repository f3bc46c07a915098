import type { ReactNode } from 'react'
import { Pressable } from '../../../design-system'
import styles from './views.module.css'

interface ThumbnailProps {
  label: string
  isWide?: boolean
  onTap: () => void
  children: ReactNode
}

/** What the other view shows, at the corner of this one. A tap changes places. */
export function Thumbnail({ label, isWide, onTap, children }: ThumbnailProps) {
  return (
    <Pressable
      className={styles.thumbnail}
      data-wide={isWide || undefined}
      aria-label={label}
      // The second tap of a double one meets the thumbnail of the view that the first has opened.
      onClick={({ detail }) => detail < 2 && onTap()}
    >
      {children}
    </Pressable>
  )
}
