import type { CSSProperties } from 'react'
import styles from './step-progress.module.css'

interface StepProgressProps {
  /** Index of the current step. */
  current: number
  count: number
  /** Duration of the current step. Its segment fills up during this time. */
  durationMs?: number
}

/** Progress bar with one segment per step, in the current text colour. */
export function StepProgress({ current, count, durationMs }: StepProgressProps) {
  return (
    <div
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- `progress` has no segments.
      role="progressbar"
      aria-valuemin={1}
      aria-valuemax={count}
      aria-valuenow={current + 1}
      aria-label={`${current + 1} / ${count}`}
      className={styles.steps}
      style={{ '--duration': `${durationMs}ms` } as CSSProperties}
    >
      {Array.from({ length: count }, (_, step) => (
        <span
          key={step}
          className={[
            styles.step,
            step > current && styles.upcoming,
            durationMs && step === current && styles.running,
          ]
            .filter(Boolean)
            .join(' ')}
        />
      ))}
    </div>
  )
}
