import {
  Activity,
  type MouseEvent,
  type ReactNode,
  useDeferredValue,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { Tab } from '../../core/navigation/navigator'
import type { OpenPage, OpenPageState } from '../../core/navigation/open-page'
import type { PageNavigator } from '../../core/navigation/page-navigator'
import type { PageTransition } from '../../core/navigation/route'
import { useStateOf } from '../../core/use-state-of'
import { PageView } from './page-view'
import styles from './shell.module.css'
import { slidePages } from './slide-pages'

interface StackSnapshot {
  readonly pages: readonly OpenPage[]
  readonly isShown: boolean
  /** Whether the tab bar was hidden when the user switched to or from this tab. */
  readonly wasTabBarHidden: boolean
  readonly change?: PageChange
}

/** Animated change from one page to another. */
interface PageChange {
  readonly from: OpenPage
  readonly to: OpenPage
  /** Whether `to` opens above `from`. Otherwise, `from` closes. */
  readonly forward: boolean
  readonly transition: PageTransition
  /** Whether closing the page reveals another tab. */
  readonly leavesTab: boolean
}

interface TabStackProps {
  tab: Tab
  navigator: PageNavigator
  hasTabBar: boolean
}

/** The open pages of one tab. All keep their state, but only the top one is visible. */
export function TabStack({ tab, navigator, hasTabBar }: TabStackProps) {
  const pages = useStateOf(navigator, (state) => state.pages[tab])
  const isShown = useStateOf(navigator, (state) => state.tab === tab)
  const deferredIsShown = useDeferredValue(isShown)
  const [snapshot, setSnapshot] = useState<StackSnapshot>({ pages, isShown, wasTabBarHidden: false })
  const elements = useRef(new Map<OpenPage, HTMLElement>())
  const animations = useRef<Animation[]>([])

  if (snapshot.pages !== pages || snapshot.isShown !== isShown) {
    const wasTabBarHidden = snapshot.isShown === isShown ? snapshot.wasTabBarHidden : !hasTabBar
    setSnapshot({ pages, isShown, wasTabBarHidden, change: nextPageChange(snapshot, pages, isShown) })
  }
  const { change } = snapshot

  useLayoutEffect(() => {
    const previousAnimations = animations.current
    const from = change && elements.current.get(change.from)
    const to = change && elements.current.get(change.to)
    if (from && (to || change.leavesTab)) {
      // The new animation starts from the current positions, even if another one is still running.
      animations.current = slidePages(from, to, change.transition, change.forward)
      void Promise.all(animations.current.map((animation) => animation.finished)).then(
        () =>
          setSnapshot((current) => (current.change === change ? { ...current, change: undefined } : current)),
        () => undefined,
      )
    }
    for (const animation of previousAnimations) animation.cancel()
  }, [change])

  const top = pages.at(-1)
  const isLeaving = change?.leavesTab && !isShown
  // After a tap on the tab bar, the bar is rendered before the page, so that it responds immediately.
  const isTabVisible = change || snapshot.wasTabBarHidden ? isShown : deferredIsShown
  // With `isShown`, the old page would become inert while it is still visible, which costs a slow phone 9 ms.
  const isInert = (page: OpenPage) => page !== top || !isTabVisible
  const isVisible = (page: OpenPage) =>
    page === change?.from ? isTabVisible || isLeaving : isTabVisible && page === top
  return renderedPages(pages, change).map((page) => (
    <KeptAlivePage key={page.descriptor.id} page={page} isVisible={isVisible(page)}>
      {(pageState) => (
        <section
          ref={(element) => {
            elements.current.set(page, element!)
            return () => void elements.current.delete(page)
          }}
          id={page.descriptor.id}
          className={styles.page}
          style={{ background: page.background }}
          data-above={page.transition === 'slide-up' || undefined}
          inert={isInert(page)}
          onClickCapture={isShown ? undefined : ignoreClick}
          tabIndex={-1}
        >
          <PageView page={page} pageState={pageState} navigator={navigator} />
        </section>
      )}
    </KeptAlivePage>
  ))
}

/** The page of the previous tab stays visible for a moment. Its buttons must not open a page on the new tab. */
function ignoreClick(event: MouseEvent): void {
  event.stopPropagation()
  event.preventDefault()
}

interface KeptAlivePageProps {
  page: OpenPage
  isVisible: boolean | undefined
  children: (pageState: OpenPageState) => ReactNode
}

/**
 * Inside a hidden `Activity`, subscriptions are inactive. This component subscribes outside of it, so that a
 * hidden page is rendered as soon as its code has loaded.
 */
function KeptAlivePage({ page, isVisible, children }: KeptAlivePageProps) {
  const pageState = useStateOf(page)
  return <Activity mode={isVisible ? 'visible' : 'hidden'}>{children(pageState)}</Activity>
}

function nextPageChange(
  snapshot: StackSnapshot,
  pages: readonly OpenPage[],
  isShown: boolean,
): PageChange | undefined {
  const from = snapshot.pages.at(-1)!
  const to = pages.at(-1)!
  if (from === to) return snapshot.change
  const forward = !snapshot.pages.includes(to)
  const { transition } = forward ? to : from
  // When a page that has slid up is closed, it slides down, even if another tab appears below it.
  const leavesTab = snapshot.isShown && !isShown && !forward && transition === 'slide-up'
  return leavesTab || (isShown && transition !== 'none')
    ? { from, to, forward, transition, leavesTab }
    : undefined
}

/**
 * Returns the pages to render, including a closed page until its animation has ended. A page that was
 * replaced lies below the new page. Any other closed page lies above the page that it reveals.
 */
function renderedPages(pages: readonly OpenPage[], change: PageChange | undefined): readonly OpenPage[] {
  if (!change || pages.includes(change.from)) return pages
  return change.forward ? [...pages.slice(0, -1), change.from, change.to] : [...pages, change.from]
}
