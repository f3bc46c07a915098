import styles from './spotlight.module.css'

interface SpotlightProps {
  /**
   * Area that stays bright, in pixels relative to the parent element. Without it, the overlay covers
   * everything.
   */
  target?: { readonly left: number; readonly top: number; readonly width: number; readonly height: number }
  /** `white` hides the page almost completely, so that the text of the tip needs no background. */
  veil?: 'dark' | 'white'
}

/** Covers the parent element except for the area that a tip explains. */
export function Spotlight({ target, veil = 'dark' }: SpotlightProps) {
  return (
    <div className={`${styles.cover} ${styles[veil]}`} aria-hidden>
      <div className={styles.target} style={target} />
    </div>
  )
}
