import { useState, type CSSProperties, type ReactNode } from 'react'
import styles from './appear.module.css'

interface AppearProps {
  /** Delay before the animation, for example to show the lines of a list one after another. */
  delayMs?: number
  as?: 'div' | 'span' | 'p' | 'li'
  className?: string
  children: ReactNode
}

/** Fades in while moving up slightly. */
export function Appear({ delayMs = 0, as: Element = 'div', className, children }: AppearProps) {
  // The animation must play only once, but browsers restart it whenever a hidden page is shown again.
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
