import styles from './guidance.module.css'
import { TiltIndicator } from './tilt-indicator'

const corners = [styles.topLeft, styles.topRight, styles.bottomRight, styles.bottomLeft]

interface GuidanceProps {
  /** Whether the camera is running. Otherwise only the frame is shown, and its corners don't blink. */
  isLive: boolean
}

/** Helps to aim the camera: a frame with blinking corners, a cross in the centre, and a tilt indicator. */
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
