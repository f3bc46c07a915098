import { type CSSProperties, useState } from 'react'
import { AppImage } from '../image/app-image'
import styles from './card-fan.module.css'

interface CardFanProps {
  /** Pictures of up to four card backs, the top card first. */
  backs: readonly string[]
  /** Width of the top card in pixels. */
  width?: number
}

/** Up to four cards that spread like a hand of cards. */
export function CardFan({ backs, width = 72 }: CardFanProps) {
  const cards = backs.slice(0, 4)
  // The animation must play only once, but browsers restart it whenever a hidden page is shown again.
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
