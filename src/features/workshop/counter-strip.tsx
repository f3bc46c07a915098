import { Pressable } from '../../design-system'
import styles from './counter-strip.module.css'

interface CounterStripProps {
  count: number
  label: string
  onTap: () => void
}

/** Paper strip at the edge of the screen with the number of bricks. A tap opens the list of these bricks. */
export function CounterStrip({ count, label, onTap }: CounterStripProps) {
  return (
    <Pressable className={styles.strip} aria-label={`${count} ${label}`} onClick={onTap}>
      <span className={styles.line} aria-hidden>
        <span className={styles.digits}>
          {[...String(count)].map((digit, index) => (
            <span key={index}>{digit}</span>
          ))}
        </span>
        {label}
      </span>
    </Pressable>
  )
}
