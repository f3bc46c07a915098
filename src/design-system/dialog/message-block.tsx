import type { ReactNode } from 'react'
import styles from './message-block.module.css'

interface MessageBlockProps {
  title?: ReactNode
  text?: ReactNode
  /** Stands above the words, mostly an `AppImage`. */
  picture?: ReactNode
  isSmall?: boolean
}

/** What a dialog asks, or what an action menu is about. */
export function MessageBlock({ title, text, picture, isSmall }: MessageBlockProps) {
  return (
    <div className={isSmall ? `${styles.block} ${styles.small}` : styles.block}>
      {picture}
      {title && <h2 className={styles.title}>{title}</h2>}
      {text && <p className={styles.text}>{text}</p>}
    </div>
  )
}
