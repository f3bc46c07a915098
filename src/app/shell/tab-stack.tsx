import { Activity, type ReactNode, useDeferredValue, useLayoutEffect, useRef, useState } from 'react'
import type { Tab } from '../../core/navigation/navigator'
import type { OpenPage, OpenPageState } from '../../core/navigation/open-page'
import type { PageNavigator } from '../../core/navigation/page-navigator'
import { useStateOf } from '../../core/use-state-of'
import { TapGuard } from '../../design-system/tap-guard/tap-guard'
import { PageView } from './page-view'
import styles from './shell.module.css'
import { slidePages } from './slide-pages'

interface StackSnapshot {
  readonly pages: readonly OpenPage[]
  readonly isShown: boolean
  /** The tab was changed without the tab bar. */
  readonly isBarless: boolean
  readonly move?: Move
}

/** One page gives way to another. */
interface Move {
  readonly from: OpenPage
  readonly to: OpenPage
  readonly forward: boolean
  /** What the page uncovers is another tab. */
  readonly leavesTab: boolean
}

interface TabStackProps {
  tab: Tab
  navigator: PageNavigator
  hasBar: boolean
}

/** The pages of one tab. All are kept, only the top one is seen. */
export function TabStack({ tab, navigator, hasBar }: TabStackProps) {
  const pages = useStateOf(navigator, (state) => state.pages[tab])
  const isShown = useStateOf(navigator, (state) => state.tab === tab)
  const wasShown = useDeferredValue(isShown)
  const [shown, setShown] = useState<StackSnapshot>({ pages, isShown, isBarless: false })
  const elements = useRef(new Map<OpenPage, HTMLElement>())
  const running = useRef<Animation[]>([])

  if (shown.pages !== pages || shown.isShown !== isShown) {
    const isBarless = shown.isShown === isShown ? shown.isBarless : !hasBar
    setShown({ pages, isShown, isBarless, move: nextMove(shown, pages, isShown) })
  }
  const { move } = shown

  useLayoutEffect(() => {
    const before = running.current
    const from = move && elements.current.get(move.from)
    const to = move && elements.current.get(move.to)
    if (from && (to || move.leavesTab)) {
      // The new motion starts from where the pages are, also in the middle of another.
      running.current = slidePages(from, to, move)
      void Promise.all(running.current.map((animation) => animation.finished)).then(
        () => setShown((now) => (now.move === move ? { ...now, move: undefined } : now)),
        () => undefined,
      )
    }
    for (const animation of before) animation.cancel()
  }, [move])

  const top = pages.at(-1)
  const isLeaving = move?.leavesTab && !isShown
  // Where there is a tab bar, it answers first, then the page appears.
  const isOpen = move || shown.isBarless ? isShown : wasShown
  const isVisible = (page: OpenPage) => (page === move?.from ? isOpen || isLeaving : isOpen && page === top)
  const drawn = drawnPages(pages, move).map((page) => (
    <KeptAlivePage key={page.descriptor.id} page={page} isVisible={isVisible(page)}>
      {(opened) => (
        <section
          ref={(element) => {
            elements.current.set(page, element!)
            return () => void elements.current.delete(page)
          }}
          id={page.descriptor.id}
          className={styles.page}
          style={{ background: page.background }}
          data-above={page.transition === 'slide-up' || undefined}
          inert={page !== top}
          tabIndex={-1}
        >
          <PageView page={page} opened={opened} navigator={navigator} />
        </section>
      )}
    </KeptAlivePage>
  ))
  return (
    <>
      {drawn}
      {isOpen && (
        <div
          key={top?.descriptor.id}
          className={styles.guarded}
          data-above={top?.transition === 'slide-up' || undefined}
        >
          <TapGuard />
        </div>
      )}
    </>
  )
}

interface KeptAlivePageProps {
  page: OpenPage
  isVisible: boolean | undefined
  children: (opened: OpenPageState) => ReactNode
}

/** What is hidden hears of no change. That a page's code has come is heard here, so it is drawn before it is shown. */
function KeptAlivePage({ page, isVisible, children }: KeptAlivePageProps) {
  const opened = useStateOf(page)
  return <Activity mode={isVisible ? 'visible' : 'hidden'}>{children(opened)}</Activity>
}

function nextMove(shown: StackSnapshot, pages: readonly OpenPage[], isShown: boolean): Move | undefined {
  const from = shown.pages.at(-1)!
  const to = pages.at(-1)!
  if (from === to) return shown.move
  const forward = !shown.pages.includes(to)
  const { transition } = forward ? to : from
  // What has come up over everything goes down again, also when another tab is wanted next.
  const leavesTab = shown.isShown && !isShown && !forward && transition === 'slide-up'
  return leavesTab || (isShown && transition !== 'none') ? { from, to, forward, leavesTab } : undefined
}

/** A page that has left the stack is drawn until it is out of sight: under the new one, or over the one it uncovers. */
function drawnPages(pages: readonly OpenPage[], move: Move | undefined): readonly OpenPage[] {
  if (!move || pages.includes(move.from)) return pages
  return move.forward ? [...pages.slice(0, -1), move.from, move.to] : [...pages, move.from]
}
