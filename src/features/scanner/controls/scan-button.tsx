import { useState } from 'react'
import { Icon } from '../../../design-system'
import styles from './scan-button.module.css'

/**
 * Replaces the shutter during a scan. Shows a spinning ring, then a pair of eyes while ideas are still being
 * counted.
 */
export function ScanButton({ isFinishing, onTap }: { isFinishing: boolean; onTap: () => void }) {
  const [isDone, setDone] = useState(false)
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-hidden
      className={styles.button}
      data-done={isDone || undefined}
      onClick={onTap}
    >
      <span className={styles.eyes}>
        <Icon name="viewfinder-left-eye" size={72} />
        <Icon name="viewfinder-right-eye" size={72} className={styles.winking} />
      </span>
      <span className={styles.loader} onAnimationIteration={() => isFinishing && setDone(true)}>
        <Icon name="viewfinder-loader-scan-button" size={72} />
      </span>
      <span className={styles.transition}>
        <Icon name="viewfinder-transition-scan-button" size={72} />
      </span>
    </button>
  )
}
