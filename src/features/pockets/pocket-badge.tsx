import type { ReactNode } from 'react'
import { useText } from '../../l10n'
import { partsMatchPercent } from '../../core/models/parts-match'
import styles from './pocket-badge.module.css'

interface PocketBagBadgeProps {
  width: number
  height: number
  children?: ReactNode
}

/** A small drawing of a sealed bag, with `children` inside. */
export function PocketBagBadge({ width, height, children }: PocketBagBadgeProps) {
  return (
    <span className={styles.bag} style={{ width, height }}>
      <span className={styles.strips} />
      {children}
    </span>
  )
}

interface PocketNumberLabelProps {
  /** Without a value, nothing is rendered. */
  value: number | null | undefined
  size?: 'l' | 'm' | 's'
}

/** A pocket's number, white on black like a stamp. */
export function PocketNumberLabel({ value, size = 'l' }: PocketNumberLabelProps) {
  if (value === null || value === undefined) return null
  return <span className={`${styles.number} ${styles[size]}`}>{value}</span>
}

/**
 * Shows which share of a pocket's bricks has been reviewed. Hidden from screen readers, because the text
 * beside it says the same.
 */
export function PocketVerificationBar({ done, total }: { done: number; total: number }) {
  const share = total && Math.min(done / total, 1)
  return (
    <span className={styles.track} aria-hidden>
      <span className={styles.fill} data-good={share > 0.8} style={{ width: `${share * 100}%` }} />
    </span>
  )
}

/** Shows which share of the bricks in all pockets has been reviewed, as a percentage and a bar. */
export function ReviewedPercentage({
  done,
  total,
  className,
}: {
  done: number
  total: number
  className?: string
}) {
  const t = useText()
  return (
    <p className={className}>
      {t('bricksReviewedPercent', { percent: partsMatchPercent(total, done) })}
      <PocketVerificationBar done={done} total={total} />
    </p>
  )
}
