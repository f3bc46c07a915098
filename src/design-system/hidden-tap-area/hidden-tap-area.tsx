import { useRef } from 'react'
import styles from './hidden-tap-area.module.css'

interface HiddenTapAreaProps {
  /** How many taps it takes, however long they are apart. */
  taps: number
  onReached: () => void
  /** Says where it lies. */
  className?: string
  testId: string
}

/** A way to the tools of testers, who know where to tap. Nobody sees it, and screen readers pass it over. */
export function HiddenTapArea({ taps, onReached, className, testId }: HiddenTapAreaProps) {
  const count = useRef(0)
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-hidden
      className={className ? `${styles.area} ${className}` : styles.area}
      data-testid={testId}
      onClick={() => {
        count.current = (count.current + 1) % taps
        if (count.current === 0) onReached()
      }}
    />
  )
}
