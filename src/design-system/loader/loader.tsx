import type { CSSProperties } from 'react'
import { useText } from '../../l10n'
import { useTimedSteps } from '../motion/use-timed-steps'
import styles from './loader.module.css'

interface LoaderProps {
  /** Size: 40, 24 or 16 px. The smaller ones are for buttons and rows. */
  size?: 'l' | 'm' | 's'
  /** `page`: replaces the content of a page. `end`: follows the last row of a list. */
  placement?: 'page' | 'end'
  /** Position of the animation, from 0 to 1. Default: the animation runs by itself. */
  progress?: number
}

/**
 * Delay before a large loader appears, because it would only flash if the content arrives sooner. Small
 * loaders appear immediately.
 */
const loaderDelayMs = 200

export function Loader({ size = 'l', placement, progress }: LoaderProps) {
  const t = useText()
  const isDue = useTimedSteps([loaderDelayMs]) > 0 || size !== 'l' || progress !== undefined
  const picture =
    isDue && (size === 'l' ? <Studs progress={progress} /> : <Arc size={size === 'm' ? 24 : 16} />)
  return (
    <output aria-label={t('Loading')} className={styles[placement ?? 'inline']}>
      {picture}
    </output>
  )
}

function Studs({ progress }: { progress?: number }) {
  return (
    <div
      className={progress === undefined ? styles.studs : `${styles.studs} ${styles.controlled}`}
      style={{ '--progress': progress } as CSSProperties}
    >
      <i />
      <i />
      <i />
      <i />
    </div>
  )
}

function Arc({ size }: { size: number }) {
  return (
    <svg className={styles.arc} width={size} height={size} viewBox="0 0 24 24" aria-hidden>
      <path d="M12 3a9 9 0 1 1-9 9" />
    </svg>
  )
}
