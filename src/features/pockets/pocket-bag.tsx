import { AppImage } from '../../design-system'
import { PocketNumberLabel } from './pocket-badge'
import styles from './pocket-bag.module.css'

interface PocketBagProps {
  photo: string
  number?: number
  /** `l` and `m`: a single bag; `s`: one of several bags. */
  size?: 'l' | 'm' | 's'
  tiltDegrees?: number
  className?: string
}

/** A pocket drawn as a numbered zip bag with its photo, for illustrations. */
export function PocketBag({ photo, number, size = 's', tiltDegrees = 0, className }: PocketBagProps) {
  return (
    <span
      className={[styles.bag, styles[size], className].filter(Boolean).join(' ')}
      style={{ rotate: `${tiltDegrees}deg` }}
    >
      <AppImage src={photo} alt="" fit="cover" className={styles.photo} />
      <span className={styles.number}>
        <PocketNumberLabel value={number} size={size === 's' ? 's' : 'm'} />
      </span>
    </span>
  )
}
