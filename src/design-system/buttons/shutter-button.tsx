import type { ComponentProps } from 'react'
import { Pressable } from '../pressable/pressable'
import styles from './shutter-button.module.css'

interface ShutterButtonProps extends ComponentProps<'button'> {
  /** Accessible name. */
  label: string
}

/** Button that takes a photo. */
export function ShutterButton({ label, className, ...props }: ShutterButtonProps) {
  return (
    <Pressable
      {...props}
      aria-label={label}
      data-testid="takePhotoButton"
      className={className ? `${styles.shutter} ${className}` : styles.shutter}
    />
  )
}
