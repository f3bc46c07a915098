import type { ComponentProps } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './round-icon-button.module.css'

interface RoundIconButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** What a screen reader says. */
  label: string
  /** 72 or 48 across. */
  size?: 'l' | 'm'
  /** `ink` and `white` stand on black. */
  tone?: 'pale' | 'orange' | 'ink' | 'white'
  /** What it has started still runs: it takes no taps. */
  isLoading?: boolean
}

/** The round buttons of scanner, photos and puzzles. */
export function RoundIconButton({
  icon,
  label,
  size = 'l',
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
      className={[styles.button, styles[size], styles[tone], className].filter(Boolean).join(' ')}
      onClick={isLoading ? undefined : onClick}
    >
      {isLoading ? <Loader size="m" /> : <Icon name={icon} size={size === 'l' ? 32 : 24} />}
    </Pressable>
  )
}
