import type { ComponentProps } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './round-icon-button.module.css'

interface RoundIconButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** What a screen reader says. */
  label: string
  tone?: 'pale' | 'orange'
  /** What it has started still runs: it takes no taps. */
  isLoading?: boolean
}

/** The large round buttons of scanner and puzzles, 72 across. */
export function RoundIconButton({
  icon,
  label,
  tone = 'pale',
  isLoading,
  onClick,
  className,
  ...props
}: RoundIconButtonProps) {
  return (
    <Pressable
      {...props}
      aria-label={label}
      aria-busy={isLoading || undefined}
      className={[styles.button, styles[tone], className].filter(Boolean).join(' ')}
      onClick={isLoading ? undefined : onClick}
    >
      {isLoading ? <Loader size="m" /> : <Icon name={icon} size={32} />}
    </Pressable>
  )
}
