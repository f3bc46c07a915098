import type { ReactNode } from 'react'
import { Pressable } from '../../../design-system'
import { useLanguage, useText } from '../../../l10n'
import styles from './rank-ribbon.module.css'

interface RankRibbonProps {
  /** 0 if the user has no rank; undefined while loading. */
  rank: number | undefined
  onTap: () => void
}

/** Ribbon above the user's own profile that opens the leaderboard. Grey if the user has no rank. */
export function RankRibbon({ rank, onTap }: RankRibbonProps) {
  const t = useText()
  const language = useLanguage()
  if (!rank)
    return <Ribbon text={t('Leaderboard')} trailing={rank === 0 && t('Check it out >')} onTap={onTap} />
  const trailing = <span className={styles.rank}>#{rank.toLocaleString(language)}</span>
  return <Ribbon isHighlighted text={t('Your Collector Rank')} trailing={trailing} onTap={onTap} />
}

interface RibbonProps {
  text: string
  trailing: ReactNode
  isHighlighted?: boolean
  onTap: () => void
}

export function Ribbon({ text, trailing, isHighlighted, onTap }: RibbonProps) {
  return (
    <Pressable className={styles.ribbon} data-highlighted={isHighlighted} onClick={onTap}>
      <Tail />
      <Tail />
      <span className={styles.band}>
        <span className={styles.text}>{text}</span>
        <span>{trailing}</span>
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
