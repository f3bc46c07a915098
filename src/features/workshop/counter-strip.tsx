import { Pressable } from '../../design-system'
import styles from './counter-strip.module.css'

interface CounterStripProps {
  count: number
  label: string
  onTap: () => void
}

/** A paper strip at the edge of the screen with a stamped number; it opens all parts of a source. */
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
