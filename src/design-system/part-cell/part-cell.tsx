import { AppImage } from '../image/app-image'
import { useLongPress } from '../long-press/use-long-press'
import { Pressable } from '../pressable/pressable'
import styles from './part-cell.module.css'

interface PartCellProps {
  picture: string | null | undefined
  /** Such as "2 × 4". */
  size: string
  number: string
  /** All that a screen reader says of it; without it, what can be read. */
  label?: string
  /** "12/12" or "×2", over the picture's corner. */
  badge?: string
  done?: boolean
  /** Among suggestions a frame marks the part as it is and those close to it; the others keep room for one. */
  mark?: 'current' | 'near' | 'none'
  /** Without it the cell only tells. */
  onTap?: () => void
  onLongPress?: () => void
  testId?: string
}

/** A part with its size and number. It takes the width of its cell in a `Grid`. */
export function PartCell({
  picture,
  size,
  number,
  label,
  badge,
  done,
  mark,
  onTap,
  onLongPress,
  testId,
}: PartCellProps) {
  const longPress = useLongPress(onLongPress)
  const cellProps = {
    className: styles.cell,
    'data-done': done || undefined,
    'data-mark': mark,
    'data-testid': testId,
  }
  const content = (
    <>
      <span className={styles.frame}>
        <AppImage src={picture} alt="" placeholder className={styles.picture} />
        {badge && <span className={styles.badge}>{badge}</span>}
      </span>
      <span className={styles.line}>{size}</span>
      <span className={`${styles.line} ${styles.number}`}>{number}</span>
    </>
  )
  if (!onTap)
    return (
      <div {...cellProps} role={label && 'img'} aria-label={label}>
        {content}
      </div>
    )
  return (
    <Pressable {...longPress} {...cellProps} aria-label={label} onClick={onTap}>
      {content}
    </Pressable>
  )
}
