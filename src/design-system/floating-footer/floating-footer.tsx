import type { CSSProperties, ReactNode } from 'react'
import styles from './floating-footer.module.css'

/** One or two buttons over the end of a page. `ground` is the page's colour. */
export function FloatingFooter({ background, children }: { background: string; children: ReactNode }) {
  return (
    <div className={styles.footer} style={{ '--ground': background } as CSSProperties}>
      {children}
    </div>
  )
}
