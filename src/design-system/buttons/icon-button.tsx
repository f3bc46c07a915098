import type { ComponentProps } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Loader } from '../loader/loader'
import { Pressable } from '../pressable/pressable'
import styles from './icon-button.module.css'

interface IconButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** Accessible name. */
  label: string
  /** Size of the icon in pixels. */
  size?: number
  /** Shows a loader and ignores taps. */
  isLoading?: boolean
}

/** An icon without a background, with a tap area of at least 44 px. Used in bars and at the end of rows. */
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
