import type { ComponentProps } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import styles from './frosted-box.module.css'

/** Semi-transparent box with a blurred background, for use on photos. */
export function FrostedBox({ className, ...props }: ComponentProps<'div'>) {
  return <div {...props} className={className ? `${styles.box} ${className}` : styles.box} />
}

interface FrostedButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** Accessible name. */
  label: string
}

/** Small button on a photo, usually to close it. */
export function FrostedButton({ icon, label, className, ...props }: FrostedButtonProps) {
  return (
    <Pressable
      {...props}
      aria-label={label}
      className={[styles.box, styles.button, className].filter(Boolean).join(' ')}
    >
      <Icon name={icon} size={24} />
    </Pressable>
  )
}
