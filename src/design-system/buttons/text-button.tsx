import type { ComponentProps } from 'react'
import { Pressable } from '../pressable/pressable'
import styles from './text-button.module.css'

/** Words that can be tapped, without a ground until then. */
export function TextButton({ className, ...props }: ComponentProps<'button'>) {
  return <Pressable {...props} className={className ? `${styles.button} ${className}` : styles.button} />
}
