import type { ReactNode } from 'react'
import styles from './message-block.module.css'

interface MessageBlockProps {
  title?: ReactNode
  text?: ReactNode
  /** Shown above the text; usually an `AppImage`. */
  picture?: ReactNode
  isSmall?: boolean
}

/** Text at the top of a dialog or an action menu. */
export function MessageBlock({ title, text, picture, isSmall }: MessageBlockProps) {
  return (
    <div className={isSmall ? `${styles.block} ${styles.small}` : styles.block}>
      {picture}
      {title && <h2 className={styles.title}>{title}</h2>}
      {text && <p className={styles.text}>{text}</p>}
    </div>
  )
}
