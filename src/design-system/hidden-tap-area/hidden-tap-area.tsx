import { useRef } from 'react'
import styles from './hidden-tap-area.module.css'

interface HiddenTapAreaProps {
  /** Number of taps that open the tools for testers. There is no time limit. */
  requiredTaps: number
  onUnlock: () => void
  /** Positions the area. */
  className?: string
  testId: string
}

/** Invisible button that opens tools for testers after several taps. Screen readers ignore it. */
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
