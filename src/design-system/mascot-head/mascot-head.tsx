import { type ReactNode, useEffect, useState } from 'react'
import { Mascot } from '../mascot/mascot'
import { MascotAnimator, type MascotStep } from '../mascot/mascot-animator'
import { Appear } from '../motion/appear'
import styles from './mascot-head.module.css'

interface MascotHeadProps {
  title: string
  text?: ReactNode
  /** What the mascot does meanwhile. Keep it outside the view, or it starts anew with every drawing. */
  mascot: MascotStep
}

/** A page's words, with the mascot standing on whatever comes below them. */
export function MascotHead({ title, text, mascot }: MascotHeadProps) {
  const [animator] = useState(() => new MascotAnimator('down'))
  useEffect(() => {
    void animator.play(mascot)
    return () => animator.stop()
  }, [animator, mascot])

  return (
    <header className={styles.head}>
      <Appear after={300} className={styles.words}>
        {/* A dash never begins a line. */}
        <h1 className={styles.title}>{title.replace(' —', '\u00a0—')}</h1>
        {text && <p className={styles.text}>{text}</p>}
      </Appear>
      <Mascot size={72} animator={animator} className={styles.mascot} />
    </header>
  )
}
