import type { ComponentProps } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import styles from './round-icon-button.module.css'

interface RoundIconButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** What a screen reader says. */
  label: string
  tone?: 'pale' | 'orange'
}

/** The large round buttons of scanner and puzzles, 72 across. */
export function RoundIconButton({ icon, label, tone = 'pale', className, ...props }: RoundIconButtonProps) {
  return (
    <Pressable
      {...props}
      aria-label={label}
      className={[styles.button, styles[tone], className].filter(Boolean).join(' ')}
    >
      <Icon name={icon} size={32} />
    </Pressable>
  )
}
