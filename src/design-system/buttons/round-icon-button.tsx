import type { ComponentProps } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './round-icon-button.module.css'

interface RoundIconButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** Accessible name. */
  label: string
  /** Diameter: 72 or 48 px. */
  size?: 'l' | 'm'
  /** `ink` and `white` are for black backgrounds. */
  tone?: 'pale' | 'orange' | 'ink' | 'white'
  /** Shows a loader and ignores taps. */
  isLoading?: boolean
}

/** Round button in the scanner, on photos and in puzzles. */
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
