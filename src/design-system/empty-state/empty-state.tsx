import type { ReactNode } from 'react'
import { Icon, type IconName } from '../icon/icon'
import styles from './empty-state.module.css'

interface EmptyStateProps {
  icon: IconName
  /** Says what belongs here and how the user can add it. */
  text: ReactNode
  /** Button that helps the user to add something. */
  action?: ReactNode
  className?: string
}

/** Replaces a list or page that has no content. */
export function EmptyState({ icon, text, action, className }: EmptyStateProps) {
  return (
    <div className={className ? `${styles.state} ${className}` : styles.state}>
      <Icon name={icon} size={48} className={styles.icon} />
      <p className={styles.text}>{text}</p>
      {action && <div className={styles.action}>{action}</div>}
    </div>
  )
}
