import type { ReactNode } from 'react'
import { useText } from '../../l10n'
import { partsMatchPercent } from '../../core/models/parts-match'
import styles from './pocket-badge.module.css'

interface PocketBagBadgeProps {
  width: number
  height: number
  children?: ReactNode
}

/** A bag that two strips seal, with whatever lies in it. */
export function PocketBagBadge({ width, height, children }: PocketBagBadgeProps) {
  return (
    <span className={styles.bag} style={{ width, height }}>
      <span className={styles.strips} />
      {children}
    </span>
  )
}

interface PocketNumberLabelProps {
  /** Without one there is no label. */
  value: number | null | undefined
  size?: 'l' | 'm' | 's'
}

/** The number of a pocket, as if it were stamped on it. */
export function PocketNumberLabel({ value, size = 'l' }: PocketNumberLabelProps) {
  if (value === null || value === undefined) return null
  return <span className={`${styles.number} ${styles[size]}`}>{value}</span>
}

/** How much of a pocket the user has looked through. Numbers beside it say the same. */
export function PocketVerificationBar({ done, total }: { done: number; total: number }) {
  const share = total && Math.min(done / total, 1)
  return (
    <span className={styles.track} aria-hidden>
      <span className={styles.fill} data-good={share > 0.8} style={{ width: `${share * 100}%` }} />
    </span>
  )
}

/** The same of all pockets together, with its words. */
export function ReviewedShare({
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
