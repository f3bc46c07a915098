import { partsMatchLevel, partsMatchPercent } from '../../core/models/parts-match'
import { useText } from '../../l10n'
import styles from './match-bars.module.css'

interface MatchBarsProps {
  idea: { readonly partCount: number; readonly userPartCount: number | null }
  /** 12 or 10 high. */
  size?: 'm' | 's'
  isGrey?: boolean
}

/** How much of an idea lies at hand, in five bars. All five mean that nothing is missing, none that nobody knows. */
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
