import type { ReactNode } from 'react'
import { Pressable } from '../pressable/pressable'
import styles from './message-card.module.css'

interface MessageCardProps {
  title: string
  text: ReactNode
  /** 36 by 36, before the words. */
  picture?: ReactNode
  action: string
  onAction: () => void
  /** What turns the message down. */
  refusal?: string
  onRefusal?: () => void
}

/** A message among the content of a page, with one or two things to do about it. */
export function MessageCard({
  title,
  text,
  picture,
  action,
  onAction,
  refusal,
  onRefusal,
}: MessageCardProps) {
  return (
    <section className={styles.card}>
      <div className={styles.message}>
        {picture && <div className={styles.picture}>{picture}</div>}
        <div>
          <h2 className={styles.title}>{title}</h2>
          <p className={styles.text}>{text}</p>
        </div>
      </div>
      <div className={styles.actions}>
        <Pressable className={styles.action} onClick={onAction}>
          {action}
        </Pressable>
        {refusal && (
          <Pressable className={styles.refusal} onClick={onRefusal}>
            {refusal}
          </Pressable>
        )}
      </div>
    </section>
  )
}
