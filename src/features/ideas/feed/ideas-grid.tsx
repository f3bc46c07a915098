import { useCallback, useEffect, useLayoutEffect, useRef, type RefObject } from 'react'
import type { OptimisticToggles } from '../../../core/optimistic-toggles'
import type { IdeaItem } from '../../../core/models/idea'
import { useNavigator } from '../../../core/navigation/navigator'
import { openScanner } from '../../../core/navigation/open-scanner'
import { useStateOf } from '../../../core/use-state-of'
import {
  EmptyState,
  MotionToken,
  PagedList,
  PrimaryButton,
  prefersReducedMotion,
} from '../../../design-system'
import { useText } from '../../../l10n'
import { IdeaFeedCard } from '../idea-card'
import type { IdeasFeedBloc } from './feed-bloc'
import styles from './ideas-grid.module.css'

export function IdeasGrid({ feed, saved }: { feed: IdeasFeedBloc; saved: OptimisticToggles }) {
  const t = useText()
  const navigator = useNavigator()
  const isAtEnd = useStateOf(
    feed.ideas,
    ({ items, status, hasNextPage }) => items.length > 0 && status === 'success' && !hasNextPage,
  )
  const canScan = useStateOf(
    feed,
    ({ source, groupId }) => !source || (source === 'single' && groupId !== 'saved' && groupId !== 'recent'),
  )
  const grid = useRef<HTMLDivElement>(null)
  useFadeIn(
    grid,
    useStateOf(feed.ideas, ({ items }) => items.length > 0),
  )
  useEffect(() => {
    // Preloads the code of the idea page, but only after the first screen has loaded.
    const timer = setTimeout(() => navigator.prefetch('/ideaDetail'), 500)
    return () => clearTimeout(timer)
  }, [navigator])

  const openIdea = useCallback(
    (idea: IdeaItem) => {
      const source = feed.analytics.ideaTapped(idea)
      void navigator.push('/ideaDetail', { id: idea.id, source, idea })
    },
    [feed, navigator],
  )
  const renderIdea = useCallback(
    (idea: IdeaItem) => <IdeaFeedCard idea={idea} saved={saved} onTap={openIdea} />,
    [saved, openIdea],
  )

  const scanButton = canScan && (
    <PrimaryButton icon="scan-s" onClick={() => openScanner(navigator, { source: 'ideas_feed' })}>
      {t('Scan parts')}
    </PrimaryButton>
  )
  const emptyState = (
    <EmptyState
      icon="genre_filters"
      text={t('Nothing matches your search.\nTry adjusting the filters')}
      action={scanButton}
      className={styles.empty}
    />
  )

  return (
    <div ref={grid} className={styles.grid}>
      <PagedList list={feed.ideas} columns={2} gap={1} itemHeight={308} empty={emptyState}>
        {renderIdea}
      </PagedList>
      {isAtEnd && scanButton && (
        <div className={styles.end}>
          <p>{t('To get more ideas try scanning more bricks or spread them to make more visible')}</p>
          {scanButton}
        </div>
      )}
    </div>
  )
}

/** Fades the grid in when the first ideas appear. Ideas loaded while scrolling appear without animation. */
function useFadeIn(element: RefObject<HTMLElement | null>, hasIdeas: boolean): void {
  const hadIdeas = useRef(hasIdeas)
  useLayoutEffect(() => {
    if (hasIdeas && !hadIdeas.current && !prefersReducedMotion())
      element.current!.animate({ opacity: [0, 1] }, MotionToken.short)
    hadIdeas.current = hasIdeas
  }, [element, hasIdeas])
}
