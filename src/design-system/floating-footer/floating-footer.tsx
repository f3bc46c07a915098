import type { CSSProperties, ReactNode } from 'react'
import styles from './floating-footer.module.css'

/** One or two buttons that float over the bottom of a page. `background`: colour of the page. */
export function FloatingFooter({ background, children }: { background: string; children: ReactNode }) {
  return (
    <div className={styles.footer} style={{ '--background': background } as CSSProperties}>
      {children}
    </div>
  )
}
