import { useEffect, useRef, useState, type RefObject } from 'react'
import type { OptimisticToggles } from '../../../core/optimistic-toggles'
import { useNavigator } from '../../../core/navigation/navigator'
import { useStateOf } from '../../../core/use-state-of'
import { ErrorState, IconButton, Loader, findScrollParent } from '../../../design-system'
import { useText } from '../../../l10n'
import { PartsSourcePicker, type UserPartsDataBloc } from '../../parts-source'
import type { IdeasFeedBloc } from './feed-bloc'
import styles from './feed-page.module.css'
import { FilterBar } from '../filters/filter-bar'
import { IdeasGroupStrip } from './group-strip'
import { IdeasGrid } from './ideas-grid'

interface IdeasFeedPageProps {
  feed: IdeasFeedBloc
  userParts: UserPartsDataBloc
  saved: OptimisticToggles
}

/** Tab with ideas that the user can build. */
export function IdeasFeedPage({ feed, userParts, saved }: IdeasFeedPageProps) {
  const t = useText()
  const navigator = useNavigator()
  const isReady = useStateOf(feed, (state) => state.isReady)
  const hasParts = useStateOf(feed, (state) => state.source !== null)
  const pinSentinel = useRef<HTMLDivElement>(null)
  const isPinned = useScrolledPast(pinSentinel)
  useScrollToTopOnNewFeed(feed, pinSentinel)

  const search = () => {
    feed.analytics.searchTapped()
    void navigator.push('/ideasSearch', {})
  }

  return (
    <div data-testid="pmIdeasPageScreen">
      <PartsSourcePicker userParts={userParts} />
      <header className={styles.title} data-first={!hasParts || undefined}>
        <h1>{t('Ideas')}</h1>
        <IconButton
          icon="search-m"
          size={32}
          label={t('Search design by name or set number')}
          className={styles.search}
          onPointerDown={() => navigator.prefetch('/ideasSearch')}
          onClick={search}
        />
      </header>
      <div ref={pinSentinel} className={styles.pinSentinel} />
      <div className={styles.filters}>
        <IdeasGroupStrip feed={feed} isPinned={isPinned} />
        <FilterBar feed={feed} />
      </div>
      {isReady ? <IdeasGrid feed={feed} saved={saved} /> : <PartsPending userParts={userParts} />}
    </div>
  )
}

/** Shown until the user's bricks have loaded, because ideas are matched with them. */
function PartsPending({ userParts }: { userParts: UserPartsDataBloc }) {
  const isFailed = useStateOf(userParts, ({ status }) => status === 'error')
  return isFailed ? <ErrorState onRetry={() => void userParts.load()} /> : <Loader placement="page" />
}

/** Whether an element has left the screen at the top. */
function useScrolledPast(element: RefObject<Element | null>): boolean {
  const [isPast, setIsPast] = useState(false)
  useEffect(() => {
    const observer = new IntersectionObserver((entries) => {
      const { isIntersecting, boundingClientRect, rootBounds } = entries.at(-1)!
      // On a hidden page all elements have size 0, which says nothing about the scroll position.
      if (!boundingClientRect.width) return
      setIsPast(!isIntersecting && boundingClientRect.top < (rootBounds?.height ?? 0) / 2)
    })
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [element])
  return isPast
}

/**
 * Scrolls to the top when the user chooses another group, filter or source, but not when they return to the
 * page.
 */
function useScrollToTopOnNewFeed(feed: IdeasFeedBloc, element: RefObject<Element | null>): void {
  const query = useStateOf(feed, ({ source, groupId, matchFilter, size }) =>
    [source, groupId, matchFilter, size].join(),
  )
  const lastQuery = useRef(query)
  useEffect(() => {
    if (lastQuery.current === query) return
    lastQuery.current = query
    findScrollParent(element.current)?.scrollTo({ top: 0 })
  }, [query, element])
}
