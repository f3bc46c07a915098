import type { ComponentProps } from 'react'
import { Pressable } from '../pressable/pressable'
import styles from './text-button.module.css'

interface TextButtonProps extends ComponentProps<'button'> {
  /** Closes a panel below its other rows: a hairline parts it from them. */
  isLined?: boolean
}

/** Words that can be tapped, without a ground until then. */
export function TextButton({ isLined, className, ...props }: TextButtonProps) {
  const classes = [styles.button, isLined && styles.lined, className]
  return <Pressable {...props} className={classes.filter(Boolean).join(' ')} />
}
