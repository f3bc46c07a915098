import type { ComponentProps } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import styles from './icon-button.module.css'

interface IconButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** What a screen reader says. */
  label: string
  /** Of the icon. */
  size?: number
}

/** A bare icon with room for a finger, as in bars and at the end of rows. */
export function IconButton({ icon, label, size = 24, className, ...props }: IconButtonProps) {
  return (
    <Pressable
      {...props}
      aria-label={label}
      className={className ? `${styles.button} ${className}` : styles.button}
    >
      <Icon name={icon} size={size} />
    </Pressable>
  )
}
