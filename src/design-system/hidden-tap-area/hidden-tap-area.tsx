import { useRef } from 'react'
import styles from './hidden-tap-area.module.css'

interface HiddenTapAreaProps {
  /** How many taps it takes, however long they are apart. */
  requiredTaps: number
  onUnlock: () => void
  /** Says where it lies. */
  className?: string
  testId: string
}

/** A way to the tools of testers, who know where to tap. Nobody sees it, and screen readers pass it over. */
export function HiddenTapArea({ requiredTaps, onUnlock, className, testId }: HiddenTapAreaProps) {
  const count = useRef(0)
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-hidden
      className={className ? `${styles.area} ${className}` : styles.area}
      data-testid={testId}
      onClick={() => {
        count.current = (count.current + 1) % requiredTaps
        if (count.current === 0) onUnlock()
      }}
    />
  )
}
