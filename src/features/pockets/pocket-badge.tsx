import type { ReactNode } from 'react'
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

/** How much of a pocket the user has looked through, from 0 to 1. Numbers beside it say the same. */
export function PocketVerificationBar({ value }: { value: number }) {
  const share = Math.min(Math.max(value, 0), 1)
  return (
    <span className={styles.track} aria-hidden>
      <span className={styles.fill} data-good={share > 0.8} style={{ width: `${share * 100}%` }} />
    </span>
  )
}
