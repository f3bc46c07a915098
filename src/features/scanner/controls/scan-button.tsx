import { useState } from 'react'
import { Icon } from '../../../design-system'
import styles from './scan-button.module.css'

/**
 * What becomes of the shutter: its disc pales into a ring that turns while the server and the reveal are at work. Once
 * only ideas are still being counted, the ring ends its turn and gives way to a pair of eyes.
 */
export function ScanButton({ isFinishing }: { isFinishing: boolean }) {
  const [isDone, setDone] = useState(false)
  return (
    <div className={styles.button} data-done={isDone || undefined} aria-hidden>
      <div className={styles.eyes}>
        <Icon name="viewfinder-left-eye" size={72} />
        <Icon name="viewfinder-right-eye" size={72} className={styles.winking} />
      </div>
      <div className={styles.loader} onAnimationIteration={() => isFinishing && setDone(true)}>
        <Icon name="viewfinder-loader-scan-button" size={72} />
      </div>
      <div className={styles.transition}>
        <Icon name="viewfinder-transition-scan-button" size={72} />
      </div>
    </div>
  )
}
