import { partsMatchLevel, partsMatchPercent } from '../../core/models/parts-match'
import { useText } from '../../l10n'
import styles from './match-bars.module.css'

interface MatchBarsProps {
  idea: { readonly partCount: number; readonly userPartCount: number | null }
  /** 12px (`m`) or 10px (`s`) high. */
  size?: 'm' | 's'
  /** Shows grey bars, for an idea that hasn't been compared with the user's bricks. */
  isGrey?: boolean
}

/**
 * Shows with five bars how many of an idea's parts the user has. All five mean that nothing is missing.
 * Renders nothing if the number is unknown, unless `isGrey` is true.
 */
export function MatchBars({ idea: { partCount, userPartCount }, size = 'm', isGrey }: MatchBarsProps) {
  const t = useText()
  if (userPartCount === null && !isGrey) return null
  return (
    <span
      className={`${styles.bars} ${styles[size]}`}
      data-level={isGrey ? undefined : partsMatchLevel(partCount, userPartCount)}
    >
      {t('matchPercent', { percent: partsMatchPercent(partCount, userPartCount) })}
    </span>
  )
}
