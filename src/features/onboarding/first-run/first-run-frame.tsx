import type { ReactNode } from 'react'
import { Appear, Icon, MascotHead, type MascotStep, Pressable } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './first-run-frame.module.css'

interface FirstRunFrameProps {
  /** Number of the step, from 1. */
  step: number
  title: string
  text?: ReactNode
  onBack?: () => void
  mascot: MascotStep
  /** Button that leads to the next step. */
  button: ReactNode
  children: ReactNode
}

/** Layout of the first two steps: a title, the mascot standing on the step's content, and a button. */
export function FirstRunFrame({ step, title, text, onBack, mascot, button, children }: FirstRunFrameProps) {
  const t = useText()
  return (
    <section className={styles.page}>
      {onBack ? (
        <Pressable className={styles.stepNumber} aria-label={`${t('Back')}, ${step}/3`} onClick={onBack}>
          <Icon name="back-m" size={20} />
          {step}/3
        </Pressable>
      ) : (
        <p className={styles.stepNumber}>{step}/3</p>
      )}
      <MascotHead title={title} text={text} animation={mascot} />
      <Appear delayMs={650} className={styles.content}>
        {children}
      </Appear>
      <Appear delayMs={1050} className={styles.button}>
        {button}
      </Appear>
    </section>
  )
}
