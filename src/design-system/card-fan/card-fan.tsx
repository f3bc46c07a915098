import { type CSSProperties, useState } from 'react'
import { AppImage } from '../image/app-image'
import styles from './card-fan.module.css'

interface CardFanProps {
  /** Up to four card backs; the first lies on top. */
  backs: readonly string[]
  /** Of the top card. */
  width?: number
}

/** Cards held in a hand, which spreads them. */
export function CardFan({ backs, width = 72 }: CardFanProps) {
  const cards = backs.slice(0, 4)
  // A tab that is shown again displays its cards anew, but has spread them already.
  const [isSpreading, setSpreading] = useState(true)
  return (
    <div
      className={styles.fan}
      style={{ '--width': `${width}px`, '--count': cards.length } as CSSProperties}
      data-spreading={isSpreading || undefined}
      onTransitionEnd={() => setSpreading(false)}
    >
      {cards.map((back, index) => (
        <AppImage
          key={back}
          src={back}
          alt=""
          className={styles.card}
          style={{ '--index': index } as CSSProperties}
        />
      ))}
    </div>
  )
}
