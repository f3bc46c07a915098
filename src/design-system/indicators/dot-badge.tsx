import styles from './dot-badge.module.css'

interface DotBadgeProps {
  /** Without news it keeps its place. */
  visible: boolean
  className?: string
}

/** Says that there is news. What carries it says so to a screen reader. */
export function DotBadge({ visible, className }: DotBadgeProps) {
  return (
    <span
      className={className ? `${styles.dot} ${className}` : styles.dot}
      data-shown={visible}
      aria-hidden
    />
  )
}
