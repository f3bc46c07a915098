import type { ComponentProps } from 'react'
import { Icon, type IconName } from '../icon/icon'
import { Pressable } from '../pressable/pressable'
import styles from './frosted-box.module.css'

/** Milky glass over a photo. */
export function FrostedBox({ className, ...props }: ComponentProps<'div'>) {
  return <div {...props} className={className ? `${styles.box} ${className}` : styles.box} />
}

interface FrostedButtonProps extends ComponentProps<'button'> {
  icon: IconName
  /** What a screen reader says. */
  label: string
}

/** A small button over a photo, mostly to close it. */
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
