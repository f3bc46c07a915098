import { useState, type CSSProperties, type ReactNode } from 'react'
import styles from './appear.module.css'

interface AppearProps {
  /** Milliseconds until it comes; staggers the lines of a list. */
  delayMs?: number
  as?: 'div' | 'span' | 'p' | 'li'
  className?: string
  children: ReactNode
}

/** Fades in and rises into its place. */
export function Appear({ delayMs = 0, as: Element = 'div', className, children }: AppearProps) {
  // A tab that is shown again displays all its elements anew: only the first time may count as entering.
  const [entering, setEntering] = useState(true)
  const classes = [styles.appear, entering && styles.entering, className]
  return (
    <Element
      className={classes.filter(Boolean).join(' ')}
      style={{ '--delay': `${delayMs}ms` } as CSSProperties}
      onTransitionEnd={(event) => event.target === event.currentTarget && setEntering(false)}
    >
      {children}
    </Element>
  )
}
