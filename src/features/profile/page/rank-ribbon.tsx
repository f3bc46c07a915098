import type { ReactNode } from 'react'
import { Pressable } from '../../../design-system'
import { useLanguage, useText } from '../../../l10n'
import styles from './rank-ribbon.module.css'

interface RankRibbonProps {
  /** 0 without one; undefined until it is known. */
  rank: number | undefined
  onTap: () => void
}

/** The award ribbon over one’s own profile: grey until there is a rank. It leads to the leaderboard. */
export function RankRibbon({ rank, onTap }: RankRibbonProps) {
  const t = useText()
  const language = useLanguage()
  if (!rank) return <Ribbon words={t('Leaderboard')} end={rank === 0 && t('Check it out >')} onTap={onTap} />
  const end = <span className={styles.rank}>#{rank.toLocaleString(language)}</span>
  return <Ribbon isWon words={t('Your Collector Rank')} end={end} onTap={onTap} />
}

interface RibbonProps {
  words: string
  end: ReactNode
  isWon?: boolean
  onTap: () => void
}

export function Ribbon({ words, end, isWon, onTap }: RibbonProps) {
  return (
    <Pressable className={styles.ribbon} data-won={isWon} onClick={onTap}>
      <Tail />
      <Tail />
      <span className={styles.band}>
        <span className={styles.words}>{words}</span>
        <span>{end}</span>
      </span>
    </Pressable>
  )
}

function Tail() {
  return (
    <svg className={styles.tail} viewBox="0 0 26 37" aria-hidden>
      <path d="M0 8h26v29H0l7-14.5z" />
      <path d="M15 30h11v7z" />
    </svg>
  )
}
