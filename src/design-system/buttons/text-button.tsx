import type { ComponentProps } from 'react'
import { Pressable } from '../pressable/pressable'
import styles from './text-button.module.css'

/** Button that has a background only while it is pressed. */
export function TextButton({ className, ...props }: ComponentProps<'button'>) {
  return <Pressable {...props} className={className ? `${styles.button} ${className}` : styles.button} />
}
