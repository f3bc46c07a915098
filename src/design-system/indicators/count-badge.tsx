import { useState } from 'react'
import styles from './count-badge.module.css'

/** How many are new, up to 999. It goes away with the last one. */
export function CountBadge({
  count,
  className,
  testId,
}: {
  count: number
  className?: string
  testId?: string
}) {
  // While it fades it still shows what it counted last.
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
