import type { ComponentProps, CSSProperties } from 'react'
import { Pressable } from '../pressable/pressable'
import styles from './chip.module.css'

interface ChipProps extends ComponentProps<'button'> {
  /** Number shown after the label. */
  count?: number
  countTestId?: string
  /** Background colour. The text turns black or white to match. */
  colour?: string
  /** Whether the filter of this chip is active. Only for chips that filter a list. */
  isChosen?: boolean
}

export function Chip({ count, countTestId, colour, isChosen, className, children, ...props }: ChipProps) {
  return (
    <Pressable
      {...props}
      aria-pressed={isChosen}
      className={className ? `${styles.chip} ${className}` : styles.chip}
      style={{ '--background': colour, ...props.style } as CSSProperties}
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
