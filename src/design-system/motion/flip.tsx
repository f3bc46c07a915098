import type { ReactNode } from 'react'
import styles from './flip.module.css'

interface FlipProps {
  turned: boolean
  front: ReactNode
  back: ReactNode
  className?: string
}

/** A card with two faces. Both take the size of the larger one. */
export function Flip({ turned, front, back, className }: FlipProps) {
  return (
    <div className={[styles.flip, turned && styles.turned, className].filter(Boolean).join(' ')}>
      <div className={styles.face} inert={turned}>
        {front}
      </div>
      <div className={`${styles.face} ${styles.back}`} inert={!turned}>
        {back}
      </div>
    </div>
  )
}
