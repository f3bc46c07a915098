import type { CSSProperties } from 'react'
import styles from './step-progress.module.css'

interface StepProgressProps {
  /** The step that is shown, counted from 0. */
  current: number
  count: number
  /** Milliseconds that the step lasts: its segment fills meanwhile, as in a story. */
  durationMs?: number
}

/** One segment a step, in the colour of the text around it. */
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
