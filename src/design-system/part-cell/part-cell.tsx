import { AppImage } from '../image/app-image'
import { useLongPress } from '../long-press/use-long-press'
import { Pressable } from '../pressable/pressable'
import styles from './part-cell.module.css'

interface PartCellProps {
  picture: string | null | undefined
  /** For example "2 × 4". */
  size: string
  number: string
  /** Accessible name. Default: the visible text. */
  label?: string
  /** Text on the corner of the picture, for example "12/12" or "×2". */
  badge?: string
  done?: boolean
  /**
   * `current`: green frame for the part being edited. `near`: grey frame for a similar part. `none`: only
   * reserves the space for a frame.
   */
  mark?: 'current' | 'near' | 'none'
  /** Without it, the cell is not a button. */
  onTap?: () => void
  onLongPress?: () => void
  testId?: string
}

/** Part with its size and number. Fills the column of a `Grid`. */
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
      <span className={styles.pictureArea}>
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
