import { type ReactNode } from 'react'
import { Mascot } from '../mascot/mascot'
import { type MascotStep } from '../mascot/mascot-animator'
import { Appear } from '../motion/appear'
import styles from './mascot-head.module.css'

interface MascotHeadProps {
  title: string
  text?: ReactNode
  /** What the mascot does meanwhile; see `Mascot`. */
  mascot: MascotStep
}

/** A page's words, with the mascot standing on whatever comes below them. */
export function MascotHead({ title, text, mascot }: MascotHeadProps) {
  return (
    <header className={styles.head}>
      <Appear delayMs={300} className={styles.words}>
        {/* A dash never begins a line. */}
        <h1 className={styles.title}>{title.replace(' —', '\u00a0—')}</h1>
        {text && <p className={styles.text}>{text}</p>}
      </Appear>
      <Mascot size={72} pose="down" animation={mascot} className={styles.mascot} />
    </header>
  )
}
