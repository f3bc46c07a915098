import styles from './dot-badge.module.css'

interface DotBadgeProps {
  /** A hidden dot keeps its space. */
  visible: boolean
  className?: string
}

/**
 * Dot that marks something new. Screen readers ignore it, so the element with the dot has to mention the
 * news.
 */
export function DotBadge({ visible, className }: DotBadgeProps) {
  return (
    <span
      className={className ? `${styles.dot} ${className}` : styles.dot}
      data-shown={visible}
      aria-hidden
    />
  )
}
