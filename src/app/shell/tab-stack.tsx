import { Activity, useDeferredValue, useLayoutEffect, useRef, useState } from 'react'
import type { Tab } from '../../core/navigation/navigator'
import type { OpenPage } from '../../core/navigation/open-page'
import type { PageNavigator } from '../../core/navigation/page-navigator'
import { useStateOf } from '../../core/use-state-of'
import { moveFocus } from './move-focus'
import { PageView } from './page-view'
import styles from './shell.module.css'
import { slidePages } from './slide-pages'

interface Shown {
  readonly pages: readonly OpenPage[]
  /** While one page gives way to another. */
  readonly move?: { readonly from: OpenPage; readonly to: OpenPage; readonly forward: boolean }
}

/** The pages of one tab. All are kept, only the top one is seen. */
export function TabStack({ tab, navigator }: { tab: Tab; navigator: PageNavigator }) {
  const pages = useStateOf(navigator, (state) => state.pages[tab])
  const isShown = useStateOf(navigator, (state) => state.tab === tab)
  // The tab bar answers first, then the page appears.
  const isSeen = useDeferredValue(isShown)
  const [shown, setShown] = useState<Shown>({ pages })
  const elements = useRef(new Map<OpenPage, HTMLElement>())
  const running = useRef<Animation[]>([])

  if (shown.pages !== pages) setShown(nextShown(shown, pages, isShown))
  const { move } = shown

  useLayoutEffect(() => {
    const before = running.current
    const from = move && elements.current.get(move.from)
    const to = move && elements.current.get(move.to)
    if (from && to) {
      // The new motion starts from where the pages are, also in the middle of another.
      running.current = slidePages(from, to, move)
      moveFocus(from, to, move.forward)
      void Promise.all(running.current.map((animation) => animation.finished)).then(
        () => setShown((now) => (now.move === move ? { pages: now.pages } : now)),
        () => undefined,
      )
    }
    for (const animation of before) animation.cancel()
  }, [move])

  const top = pages.at(-1)
  const isVisible = move ? isShown : isSeen
  return drawnPages(pages, move).map((page) => (
    <Activity
      key={page.place.id}
      mode={isVisible && (page === top || page === move?.from) ? 'visible' : 'hidden'}
    >
      <section
        ref={(element) => {
          elements.current.set(page, element!)
          return () => void elements.current.delete(page)
        }}
        id={page.place.id}
        className={styles.page}
        inert={page !== top}
        tabIndex={-1}
      >
        <PageView page={page} navigator={navigator} />
      </section>
    </Activity>
  ))
}

function nextShown(shown: Shown, pages: readonly OpenPage[], isShown: boolean): Shown {
  const from = shown.pages.at(-1)!
  const to = pages.at(-1)!
  if (from === to) return { ...shown, pages }
  const forward = !shown.pages.includes(to)
  const { transition } = forward ? to : from
  return isShown && transition !== 'none' ? { pages, move: { from, to, forward } } : { pages }
}

/** A page that has left the stack is drawn until it is out of sight: under the new one, or over the one it uncovers. */
function drawnPages(pages: readonly OpenPage[], move: Shown['move']): readonly OpenPage[] {
  if (!move || pages.includes(move.from)) return pages
  return move.forward ? [...pages.slice(0, -1), move.from, move.to] : [...pages, move.from]
}
