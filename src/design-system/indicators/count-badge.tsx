import { useState } from 'react'
import styles from './count-badge.module.css'

/** Number of new items, up to 999. Disappears at 0. */
export function CountBadge({
  count,
  className,
  testId,
}: {
  count: number
  className?: string
  testId?: string
}) {
  // Keeps showing the last number while the badge fades out.
  const [shownCount, setShownCount] = useState(count)
  if (count > 0 && count !== shownCount) setShownCount(count)
  return (
    <span
      className={[styles.badge, shownCount < 10 && styles.digit, className].filter(Boolean).join(' ')}
      data-testid={testId}
      data-shown={count > 0}
      aria-hidden={count <= 0}
    >
      {Math.min(shownCount, 999)}
    </span>
  )
}
