import type { ComponentProps, CSSProperties } from 'react'
import { Pressable } from '../pressable/pressable'
import styles from './chip.module.css'

interface ChipProps extends ComponentProps<'button'> {
  /** How many there are. */
  count?: number
  countTestId?: string
  /** The ground; the words turn black or white with it. */
  colour?: string
  /** For chips that filter: whether this one does now. */
  isChosen?: boolean
}

export function Chip({ count, countTestId, colour, isChosen, className, children, ...props }: ChipProps) {
  return (
    <Pressable
      {...props}
      aria-pressed={isChosen}
      className={className ? `${styles.chip} ${className}` : styles.chip}
      style={{ '--ground': colour, ...props.style } as CSSProperties}
    >
      {children}
      {count !== undefined && (
        <span className={styles.count} data-testid={countTestId}>
          {count}
        </span>
      )}
    </Pressable>
  )
}
