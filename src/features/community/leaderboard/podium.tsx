import { type AnimationEvent, useState } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import { Portrait, Pressable } from '../../../design-system'
import { useLanguage } from '../../../l10n'
import type { LeaderboardEntry } from './leaderboard'
import styles from './podium.module.css'

/** The winner's tower is in the middle. */
const placesFromLeft = [2, 1, 3] as const

/** The top three users on towers of bricks. The towers grow one after another, then each user pops up. */
export function Podium({ entries }: { entries: readonly LeaderboardEntry[] }) {
  // Browsers restart CSS animations when a hidden tab becomes visible, but this one should play only once.
  const [isRising, setIsRising] = useState(true)
  const stopRising = ({ currentTarget }: AnimationEvent) => {
    if (entries.length && !currentTarget.getAnimations({ subtree: true }).length) setIsRising(false)
  }
  return (
    <ol className={styles.podium} data-rising={isRising || undefined} onAnimationEnd={stopRising}>
      {placesFromLeft.map((place) => (
        <Place key={place} place={place} entry={entries.find(({ rank }) => rank === place)} />
      ))}
    </ol>
  )
}

function Place({ place, entry }: { place: (typeof placesFromLeft)[number]; entry?: LeaderboardEntry }) {
  const language = useLanguage()
  const navigator = useNavigator()
  const openUser = () => {
    if (entry)
      void navigator.push('/userProfileScreen', {
        source: 'leaderboard',
        userId: entry.user.id,
        user: entry.user,
      })
  }
  return (
    <li className={styles.place} data-place={place}>
      <Pressable className={styles.button} disabled={!entry} onClick={openUser}>
        {entry && (
          <span className={styles.person}>
            <Portrait user={entry.user} size={60} className={styles.portrait} />
            <span className={styles.name}>@{entry.user.username}</span>
            <span className={styles.points}>+{entry.currentParts.toLocaleString(language)}</span>
          </span>
        )}
        <span className={styles.tower}>
          <i />
          <i />
          <span className={styles.bricks}>{place}</span>
        </span>
      </Pressable>
    </li>
  )
}
