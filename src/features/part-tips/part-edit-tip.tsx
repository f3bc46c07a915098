import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useStateOf } from '../../core/use-state-of'
import { Appear, PrimaryButton, findScrollParent, Spotlight } from '../../design-system'
import { type Text, useText } from '../../l10n'
import styles from './part-edit-tip.module.css'
import type { PartEditTipsBloc, TipType } from './part-edit-tips-bloc'

const texts: Record<TipType, { title: Text; text: Text; testId?: string }> = {
  bulkEdit: {
    title: 'Touch & hold to bulk edit',
    text: 'You can select multiple parts and assign the same shape to them all at once',
    testId: 'pmTooltipClassStep',
  },
  colorEdit: {
    title: 'Touch & hold to bulk edit',
    text: 'Change the color of multiple parts in one swift move',
    testId: 'pmTooltipColorStep',
  },
  guessPart: {
    title: 'Open similar parts',
    text: 'Long tap to quickly see the parts of a similar type',
    testId: 'pmTooltipBestGuess',
  },
  partLocator: {
    title: 'Tap to locate parts of this type',
    text: 'It will show all the scans in\u00a0your collection that have this piece',
  },
  partRemove: {
    title: 'Tap to mark as\u00a0“Removed”',
    text: 'It is essential for keeping things\u00a0up-to-date every time you take something out',
    testId: 'pmTooltipPartStep',
  },
  partEdit: {
    title: 'Touch and hold to edit',
    text: 'It will open a dropdown menu where you can change a part’s shape or color',
    testId: 'pmTooltipPartLongTap',
  },
}

/** In milliseconds: the page settles first. */
const settleMs = 300

interface PartEditTipProps {
  tips: PartEditTipsBloc
  type: TipType
  /** What the tip is about can be seen. */
  isDue: boolean
  /** Where it is: the first element that fits. */
  target: string
  children: ReactNode
}

interface Spot {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

/** Where a tip is, within its page. */
interface Place {
  /** What it is about. */
  readonly target: Spot
  /** How far the page is scrolled, and how much of it is seen. */
  readonly scrolled: number
  readonly seen: number
}

/** Once each, a tip explains a gesture: all but one thing fades and rests, and the words stand beside it. */
export function PartEditTip({ tips, type: first, isDue, target, children }: PartEditTipProps) {
  const page = useRef<HTMLDivElement>(null)
  const seen = useStateOf(tips)
  // Whoever knows how to take a brick out learns at once how to change it.
  const type = first === 'partRemove' && seen.partRemove ? 'partEdit' : first
  const isShown = isDue && !seen[type]
  const place = usePlace(page, target, isShown)
  const isCovering = place !== undefined
  useEffect(() => (isCovering ? tips.coverPage() : undefined), [isCovering, tips])

  return (
    <div ref={page} className={styles.place}>
      <div className={styles.page} inert={isCovering}>
        {children}
      </div>
      {place && (
        <div className={styles.cover} style={{ top: place.scrolled, height: place.seen }}>
          <Spotlight target={place.target} veil="white" />
          <TipCard key={type} type={type} place={place} onDone={() => tips.partEditTipShown(type)} />
        </div>
      )}
    </div>
  )
}

/** Known once the page has settled. From then on the page stays as it is scrolled. */
function usePlace(page: RefObject<HTMLElement | null>, target: string, isShown: boolean): Place | undefined {
  const [place, setPlace] = useState<Place>()
  useEffect(() => {
    if (!isShown) return
    const scroller = findScrollParent(page.current)!
    let measured: Element | undefined
    const measure = () => {
      const element = page.current?.querySelector(target)
      if (!element) return
      if (element !== measured) sizes.observe((measured = element))
      const frame = scroller.getBoundingClientRect()
      const isSeen = ({ top, bottom }: DOMRect) => top >= frame.top && bottom <= frame.bottom
      if (!isSeen(element.getBoundingClientRect())) element.scrollIntoView({ block: 'center' })
      scroller.style.overflow = 'hidden'
      const { left, top, width, height } = element.getBoundingClientRect()
      setPlace({
        target: { left: left - frame.left, top: top - frame.top, width, height },
        scrolled: scroller.scrollTop,
        seen: scroller.clientHeight,
      })
    }
    // Also when the phone is turned, and when the page has found its new columns.
    const sizes = new ResizeObserver(measure)
    const timer = setTimeout(() => sizes.observe(scroller), settleMs)
    return () => {
      clearTimeout(timer)
      sizes.disconnect()
      scroller.style.overflow = ''
      setPlace(undefined)
    }
  }, [page, target, isShown])
  return place
}

interface TipCardProps {
  type: TipType
  place: Place
  onDone: () => void
}

/** What the card keeps free around it, in pixels. */
const margins = 40

/** Stands below what it is about, or above where there is more room. Should that not do, its words scroll above the button. */
function TipCard({ type, place: { target, seen }, onDone }: TipCardProps) {
  const t = useText()
  const words = useRef<HTMLDivElement>(null)
  const [isAbove, setAbove] = useState(false)
  const above = target.top - margins
  const below = seen - target.top - target.height - margins
  useLayoutEffect(() => words.current!.focus({ preventScroll: true }), [])
  useLayoutEffect(() => {
    const { scrollHeight, clientHeight, parentElement } = words.current!
    const needed = parentElement!.offsetHeight + scrollHeight - clientHeight
    setAbove(needed > below && above > below)
  }, [above, below])

  return (
    <div
      className={styles.card}
      data-above={isAbove || undefined}
      style={{ '--above': `${above}px`, '--below': `${below}px` } as CSSProperties}
    >
      <Appear delayMs={150} className={styles.content}>
        <div ref={words} className={styles.words} tabIndex={-1}>
          <h2 className={styles.title}>{t(texts[type].title)}</h2>
          <p className={styles.text}>{t(texts[type].text)}</p>
        </div>
        <PrimaryButton size="s" data-testid={texts[type].testId} onClick={onDone}>
          {t('Got it')}
        </PrimaryButton>
      </Appear>
    </div>
  )
}
