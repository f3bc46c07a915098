import { Pressable } from '../../../design-system'
import { useLanguage, useText } from '../../../l10n'
import styles from './rank-ribbon.module.css'

/** The award ribbon over one’s own profile: grey until there is a rank. It leads to the leaderboard. */
export function RankRibbon({ rank, onTap }: { rank: number; onTap: () => void }) {
  const t = useText()
  const language = useLanguage()
  return (
    <Pressable className={styles.ribbon} data-won={rank > 0 || undefined} onClick={onTap}>
      <Tail />
      <Tail />
      <span className={styles.band}>
        <span className={styles.words}>{rank > 0 ? t('Your Collector Rank') : t('Leaderboard')}</span>
        {rank > 0 ? (
          <span className={styles.rank}>#{rank.toLocaleString(language)}</span>
        ) : (
          <span>{t('Check it out >')}</span>
        )}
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
