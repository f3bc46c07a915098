import { type ReactNode } from 'react'
import { Mascot } from '../mascot/mascot'
import { type MascotStep } from '../mascot/mascot-animator'
import { Appear } from '../motion/appear'
import styles from './mascot-head.module.css'

interface MascotHeadProps {
  title: string
  text?: ReactNode
  animation: MascotStep
}

/** Heading of a page, with the mascot standing on the element below. */
export function MascotHead({ title, text, animation }: MascotHeadProps) {
  return (
    <header className={styles.head}>
      <Appear delayMs={300} className={styles.words}>
        {/* Prevents a line break before the dash. */}
        <h1 className={styles.title}>{title.replace(' —', '\u00a0—')}</h1>
        {text && <p className={styles.text}>{text}</p>}
      </Appear>
      <Mascot size={72} pose="down" animation={animation} className={styles.mascot} />
    </header>
  )
}
