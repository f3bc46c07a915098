import styles from './guidance.module.css'
import { TiltIndicator } from './tilt-indicator'

const corners = [styles.topLeft, styles.topRight, styles.bottomRight, styles.bottomLeft]

interface GuidanceProps {
  /** The camera looks for a pile; else the frame stands still round a photo. */
  isLive: boolean
}

/** Helps to aim: a frame, blinking marks in its corners, its middle, and how far the phone is off level. */
export function Guidance({ isLive }: GuidanceProps) {
  return (
    <div className={styles.guidance} data-live={isLive || undefined} aria-hidden>
      {isLive && (
        <>
          <div className={styles.vignette} />
          <div className={styles.cross} />
          <TiltIndicator />
        </>
      )}
      {corners.map((corner) => (
        <i key={corner} className={`${styles.corner} ${corner}`} />
      ))}
    </div>
  )
}
