import styles from './spotlight.module.css'

interface SpotlightProps {
  /** What stays bright, in pixels of the element that it lies over. Without one all of it is dark. */
  target?: { readonly left: number; readonly top: number; readonly width: number; readonly height: number }
  /** White fades the page away, so that the tip's words need no box. */
  veil?: 'dark' | 'white'
}

/** Veils all but the one thing that a tip is about. It lies over its positioned parent. */
export function Spotlight({ target, veil = 'dark' }: SpotlightProps) {
  return (
    <div className={`${styles.cover} ${styles[veil]}`} aria-hidden>
      <div className={styles.target} style={target} />
    </div>
  )
}
