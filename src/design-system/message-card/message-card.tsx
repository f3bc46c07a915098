import type { ReactNode } from 'react'
import { useText } from '../../l10n'
import { IconButton } from '../buttons/icon-button'
import styles from './message-card.module.css'

interface MessageCardProps {
  title: ReactNode
  text?: ReactNode
  /** Shown before the text. */
  picture?: ReactNode
  /** Adds a close button, for messages without another way to decline. */
  onClose?: () => void
  /** One or two small buttons. */
  children: ReactNode
}

/** Message with one or two actions, placed among the content of a page. */
export function MessageCard({ title, text, picture, onClose, children }: MessageCardProps) {
  const t = useText()
  return (
    <section className={styles.card}>
      <div className={styles.message}>
        {picture}
        <div className={styles.words}>
          <h2 className={styles.title}>{title}</h2>
          {text && <p className={styles.text}>{text}</p>}
        </div>
        {onClose && (
          <IconButton icon="close-m" label={t('Not now')} className={styles.close} onClick={onClose} />
        )}
      </div>
      <div className={styles.actions}>{children}</div>
    </section>
  )
}
