import type { CSSProperties } from 'react'
import { useText } from '../../l10n'
import styles from './shimmer-grid.module.css'

/** The light wanders round the cells. */
const turns = [0, 1, 5, 2, 4, 3]

/** The empty cells of a grid of ideas that is on its way. It fills its place. */
export function ShimmerGrid() {
  const t = useText()
  return (
    <output aria-label={t('Loading')} className={styles.box}>
      <div className={styles.grid}>
        {turns.map((turn) => (
          <div key={turn} className={styles.cell} style={{ '--turn': turn } as CSSProperties} />
        ))}
      </div>
    </output>
  )
}
