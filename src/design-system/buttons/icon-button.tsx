import type { ComponentProps } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './icon-button.module.css'

interface IconButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** What a screen reader says. */
  label: string
  /** Of the icon. */
  size?: number
  /** What it has started still runs: it takes no taps. */
  isLoading?: boolean
}

/** A bare icon with room for a finger, as in bars and at the end of rows. */
export function IconButton({
  icon,
  label,
  size = 24,
  isLoading,
  onClick,
  className,
  ...props
}: IconButtonProps) {
  return (
    <Pressable
      {...props}
      aria-label={label}
      aria-busy={isLoading || undefined}
      className={className ? `${styles.button} ${className}` : styles.button}
      onClick={isLoading ? undefined : onClick}
    >
      {isLoading ? <Loader size="m" /> : <Icon name={icon} size={size} />}
    </Pressable>
  )
}
