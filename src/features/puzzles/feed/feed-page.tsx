import { useEffect, useEffectEvent } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import { openScanner } from '../../../core/navigation/open-scanner'
import { useStateOf } from '../../../core/use-state-of'
import { CardFan, ErrorState, Loader, openSheet, PrimaryButton } from '../../../design-system'
import { useText } from '../../../l10n'
import { hasParts, type UserPartsDataBloc } from '../../parts-source'
import { showHowToScanSheet } from '../../scanner'
import { openLesson } from '../lessons/lessons'
import { sampleBacks } from '../media/samples'
import { Deck } from './deck'
import type { PuzzlesFeedBloc } from './feed-bloc'
import styles from './feed-page.module.css'
import { HelpSheet } from './help-sheet'
import { SourceStrip } from './source-strip'

interface PuzzlesFeedPageProps {
  feed: PuzzlesFeedBloc
  userParts: UserPartsDataBloc
}

export function PuzzlesFeedPage({ feed: bloc, userParts }: PuzzlesFeedPageProps) {
  const t = useText()
  const { status, feed, deckNumber, didSolveFirstPuzzle } = useStateOf(bloc)
  const parts = useStateOf(userParts, ({ data }) => data)
  const hasPile = hasParts(parts, 'single')
  const openScan = useOpenScan(userParts)
  return (
    <div className={styles.page}>
      {hasPile && <SourceStrip parts={parts} onScan={openScan} />}
      <h1 className={styles.title} data-first={!hasPile || undefined}>
        {t('Puzzles')}
      </h1>
      {status === 'error' && <ErrorState compact={feed !== null} onRetry={() => bloc.retry()} />}
      {!feed && status !== 'error' && <Loader placement="page" />}
      {feed && !feed.deck.length && <NoPuzzles hadPuzzles={feed.totalCount > 0} onScan={openScan} />}
      {feed && feed.deck.length > 0 && (
        <Deck
          key={`${deckNumber} ${feed.deck[0]!.id}`}
          feed={feed}
          isFirst={!didSolveFirstPuzzle}
          onFinished={() => bloc.nextDeckRequested()}
        />
      )}
      {feed && feed.deck.length > 0 && <Lessons bloc={bloc} isFirst={!didSolveFirstPuzzle} />}
    </div>
  )
}

/**
 * Returns a function that opens the scanner. The function also selects quick play in the workshop, because
 * puzzles don't use bricks from sets or pockets.
 */
function useOpenScan(userParts: UserPartsDataBloc): (isDemo?: boolean) => void {
  const navigator = useNavigator()
  return (isDemo) => {
    userParts.workshopModeChanged('single')
    openScanner(navigator, { source: 'puzzles_feed', isDemo })
  }
}

/**
 * Delays before the lessons open. The lesson about the solved puzzle opens later, after the puzzle's card has
 * flipped.
 */
const lessonDelaysMs = { card: 800, solved: 1300 }

/** Opens the lesson about the first card or, later, about the first solved puzzle. */
function Lessons({ bloc, isFirst }: { bloc: PuzzlesFeedBloc; isFirst: boolean }) {
  const open = useEffectEvent(() => {
    if (isFirst) void openLesson(bloc.lessons, 'card')
    // Users who saw the first lesson on this phone get the second one. All others have solved their first
    // puzzle on another phone and need no lesson.
    else if (!bloc.lessons.isDue('card')) void openLesson(bloc.lessons, 'solved')
  })
  useEffect(() => {
    const timer = setTimeout(() => open(), isFirst ? lessonDelaysMs.card : lessonDelaysMs.solved)
    return () => clearTimeout(timer)
  }, [isFirst])
  return null
}

/** Shown before the first scan, and when no unsolved puzzle is left for the scan. */
function NoPuzzles({ hadPuzzles, onScan }: { hadPuzzles: boolean; onScan: (isDemo?: boolean) => void }) {
  const t = useText()
  const openHelp = async () => {
    const choice = await openSheet<'demo' | 'tutorial'>(
      (close) => (
        <HelpSheet
          onClose={() => close()}
          onDemo={() => close('demo')}
          onTutorial={() => close('tutorial')}
        />
      ),
      { label: t('Help'), isFullHeight: true },
    )
    if (choice === 'demo') onScan(true)
    if (choice === 'tutorial') void showHowToScanSheet('light')
  }
  const testId = hadPuzzles ? 'pzlFeedNoNextRescan' : 'pzlFeedNoPuzzles'
  return (
    <section className={styles.empty}>
      <CardFan backs={sampleBacks} width={118} />
      <h2 className={styles.emptyTitle} data-testid={`${testId}TitleText`}>
        {hadPuzzles ? t('Scan again for more puzzles') : t('No puzzles for now')}
      </h2>
      <p className={styles.emptyText} data-testid={`${testId}DescText`}>
        {hadPuzzles
          ? t('There are no more puzzles to\u00a0solve. Add other bricks and scan again')
          : t(
              'Scan your bricks to find puzzles. Every solved puzzle will get you a\u00a0collectible to display',
            )}
      </p>
      <div className={styles.actions}>
        <PrimaryButton size="m" tone="pale" icon="vurorevizi_graduationhat_m" onClick={() => void openHelp()}>
          {t('Help')}
        </PrimaryButton>
        <PrimaryButton size="m" icon="scan-m" onClick={() => onScan()}>
          {t('Scan')}
        </PrimaryButton>
      </div>
    </section>
  )
}
