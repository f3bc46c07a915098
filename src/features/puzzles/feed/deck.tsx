import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import { CardFan, flyToTab, useTimedSteps } from '../../../design-system'
import { useText } from '../../../l10n'
import type { PuzzlesFeed } from '../api'
import { PuzzleCard } from '../card/puzzle-card'
import styles from './feed-page.module.css'

/** Delay before a solved card flips, so that the user sees the flip after returning to the deck. */
const flipDelayMs = 300
/**
 * Durations of the animation for a solved deck: the last card flips, stays visible, then all cards gather in
 * the centre.
 */
const flipMs = 600
const viewMs = 800
const gatherMs = 350
/** The cards stay covered until all their pictures have loaded, but no longer than this. */
const imageTimeoutMs = 1500

interface DeckProps {
  feed: PuzzlesFeed
  /** Whether the user has solved no puzzle yet. Only the first card can be opened then. */
  isFirst: boolean
  /** Called when all cards are solved and have moved to the user's albums. */
  onFinished: () => void
}

/** Up to four puzzle cards. A solved card flips only when the user is back on this page. */
export function Deck({ feed, isFirst, onFinished }: DeckProps) {
  const t = useText()
  const navigator = useNavigator()
  const cards = useRef<HTMLUListElement>(null)
  // The deck appears with an animation, which browsers would repeat whenever this page becomes visible again.
  const [isDealt, setIsDealt] = useState(false)
  const awaitsImages = useTimedSteps([imageTimeoutMs]) === 0
  // Changes the cards in an effect, because React runs effects only while the page is visible. This way, the
  // user sees solved cards flip.
  const [displayed, setDisplayed] = useState({ deck: feed.deck, isFirst })
  useEffect(() => {
    const timer = setTimeout(() => setDisplayed({ deck: feed.deck, isFirst }), flipDelayMs)
    return () => clearTimeout(timer)
  }, [feed.deck, isFirst])

  const isSolved = displayed.deck.every(({ progress }) => progress === 'solved')
  const step = useTimedSteps([flipMs + viewMs, gatherMs], isSolved)
  const isGathered = step > 1
  const flyToAlbums = useEffectEvent(async () => {
    await flyToTab(cards.current!, 'profile')
    onFinished()
  })
  useEffect(() => {
    if (isGathered) void flyToAlbums()
  }, [isGathered])

  return (
    <>
      <ul
        ref={cards}
        className={styles.deck}
        data-dealt={isDealt}
        data-awaits-images={awaitsImages || undefined}
        data-gathering={step > 0 || undefined}
        onAnimationEnd={({ target }) => target === cards.current && setIsDealt(true)}
      >
        {displayed.deck.map((puzzle, index) => (
          <li key={puzzle.id} style={{ '--index': index } as CSSProperties}>
            <PuzzleCard
              puzzle={puzzle}
              isLocked={displayed.isFirst && index > 0}
              isWiggling={displayed.isFirst && index === 0}
              onTap={() =>
                void navigator.push('/puzzleScreen', { id: puzzle.id, isFirst: displayed.isFirst })
              }
            />
          </li>
        ))}
      </ul>
      {!displayed.isFirst && feed.nextBacks.length > 0 && (
        <section className={styles.next}>
          <CardFan backs={feed.nextBacks} />
          <h2 className={styles.nextTitle} data-testid="pzlFeedNextPuzzleDeckTitle">
            {t('morePuzzlesToGo', { count: feed.remainingCount })}
          </h2>
          <p className={styles.nextText} data-testid="pzlFeedNextPuzzleDeckSubtitle">
            {t('Solve all the puzzles in this set to\u00a0reveal the next one')}
          </p>
        </section>
      )}
    </>
  )
}
