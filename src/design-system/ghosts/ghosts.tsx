import type { CSSProperties } from 'react'
import { useText } from '../../l10n'
import styles from './ghosts.module.css'

interface GhostsProps {
  /** Of one of them. */
  height: number
  columns?: number
  gap?: number
  /** As many as fill a phone when absent. */
  count?: number
}

const highestPhone = 950

/** The places of what is on its way: the page has its shape from the first moment, and nothing moves when it comes. */
export function Ghosts({ height, columns = 1, gap = 0, count }: GhostsProps) {
  const t = useText()
  const many = count ?? Math.ceil(highestPhone / (height + gap)) * columns
  const sizes = {
    '--columns': columns,
    '--height': `${height}px`,
    '--gap': `${gap}px`,
    // Cells that only a line parts are seen by what is in them.
    '--margin': gap > 1 ? 0 : '8px var(--edge-photo)',
  } as CSSProperties
  return (
    <output aria-label={t('Loading')} className={styles.ghosts} style={sizes}>
      {Array.from({ length: many }, (_, index) => (
        <i key={index} />
      ))}
    </output>
  )
}
