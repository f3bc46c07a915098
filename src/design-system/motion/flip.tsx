import type { ReactNode } from 'react'
import styles from './flip.module.css'

interface FlipProps {
  isFlipped: boolean
  front: ReactNode
  back: ReactNode
}

/** Card with two sides. Both are as large as the larger one. */
export function Flip({ isFlipped, front, back }: FlipProps) {
  return (
    <div className={[styles.flip, isFlipped && styles.flipped].filter(Boolean).join(' ')}>
      <div className={styles.face} inert={isFlipped}>
        {front}
      </div>
      <div className={`${styles.face} ${styles.back}`} inert={!isFlipped}>
        {back}
      </div>
    </div>
  )
}
