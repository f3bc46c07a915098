import type { ReactNode } from 'react'
import { Icon, type IconName } from '../icon/icon'
import styles from './empty-state.module.css'

interface EmptyStateProps {
  icon: IconName
  /** What would be here, and how it gets here. */
  text: ReactNode
  /** A button, when there is something to do about it. */
  action?: ReactNode
  className?: string
}

/** In the place of a list or page that has nothing to show. */
export function EmptyState({ icon, text, action, className }: EmptyStateProps) {
  return (
    <div className={className ? `${styles.state} ${className}` : styles.state}>
      <Icon name={icon} size={48} className={styles.icon} />
      <p className={styles.text}>{text}</p>
      {action && <div className={styles.action}>{action}</div>}
    </div>
  )
}
