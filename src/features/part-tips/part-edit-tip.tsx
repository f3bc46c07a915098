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

/** Delay before a tip appears, so that the page's own animations have ended. */
const pageSettleMs = 300

interface PartEditTipProps {
  tips: PartEditTipsBloc
  type: TipType
  /** Whether the tip may appear: the page shows the target, and nothing covers it. */
  isDue: boolean
  /** CSS selector of the element that the tip explains. The first match counts. */
  targetSelector: string
  children: ReactNode
}

interface Rect {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

/** Measurements that determine where a tip appears on its page, in pixels. */
interface TipLayout {
  /** Position of the explained element, relative to the visible part of the page. */
  readonly targetRect: Rect
  readonly scrollTop: number
  readonly visibleHeight: number
}

/**
 * Wraps a page and shows a tip about one of its gestures, once per user. Until the user closes the tip, the
 * page can't be used, and everything but the explained element is faded.
 */
export function PartEditTip({
  tips,
  type: requestedType,
  isDue,
  targetSelector,
  children,
}: PartEditTipProps) {
  const page = useRef<HTMLDivElement>(null)
  const seenTips = useStateOf(tips)
  // A user who already knows how to remove a brick learns how to edit it instead.
  const type = requestedType === 'partRemove' && seenTips.partRemove ? 'partEdit' : requestedType
  const isShown = isDue && !seenTips[type]
  const layout = useTipLayout(page, targetSelector, isShown)
  const isCovering = layout !== undefined
  useEffect(() => (isCovering ? tips.coverPage() : undefined), [isCovering, tips])

  return (
    <div ref={page} className={styles.container}>
      <div className={styles.page} inert={isCovering}>
        {children}
      </div>
      {layout && (
        <div className={styles.overlay} style={{ top: layout.scrollTop, height: layout.visibleHeight }}>
          <Spotlight target={layout.targetRect} veil="white" />
          <TipCard key={type} type={type} layout={layout} onDone={() => tips.partEditTipShown(type)} />
        </div>
      )}
    </div>
  )
}

/**
 * Measures the target as soon as the page's animations have ended; returns undefined until then. Keeps the
 * page from scrolling while the tip is shown.
 */
function useTipLayout(
  page: RefObject<HTMLElement | null>,
  targetSelector: string,
  isShown: boolean,
): TipLayout | undefined {
  const [layout, setLayout] = useState<TipLayout>()
  useEffect(() => {
    if (!isShown) return
    const scroller = findScrollParent(page.current)!
    let observedTarget: Element | undefined
    const measure = () => {
      const target = page.current?.querySelector(targetSelector)
      if (!target) return
      if (target !== observedTarget) resizeObserver.observe((observedTarget = target))
      const viewport = scroller.getBoundingClientRect()
      const isFullyVisible = ({ top, bottom }: DOMRect) => top >= viewport.top && bottom <= viewport.bottom
      if (!isFullyVisible(target.getBoundingClientRect())) target.scrollIntoView({ block: 'center' })
      scroller.style.overflow = 'hidden'
      const { left, top, width, height } = target.getBoundingClientRect()
      setLayout({
        targetRect: { left: left - viewport.left, top: top - viewport.top, width, height },
        scrollTop: scroller.scrollTop,
        visibleHeight: scroller.clientHeight,
      })
    }
    // Measures now, and again when the phone is rotated or the page changes its number of columns.
    const resizeObserver = new ResizeObserver(measure)
    const timer = setTimeout(() => resizeObserver.observe(scroller), pageSettleMs)
    return () => {
      clearTimeout(timer)
      resizeObserver.disconnect()
      scroller.style.overflow = ''
      setLayout(undefined)
    }
  }, [page, targetSelector, isShown])
  return layout
}

interface TipCardProps {
  type: TipType
  layout: TipLayout
  onDone: () => void
}

/** Free space above and below the card, added up. */
const cardMarginsPx = 40

/**
 * Shows the tip below its target or, if it doesn't fit there, on the side with more room. A text that is
 * still too long can be scrolled.
 */
function TipCard({ type, layout: { targetRect, visibleHeight }, onDone }: TipCardProps) {
  const t = useText()
  const message = useRef<HTMLDivElement>(null)
  const [isAbove, setAbove] = useState(false)
  const heightAbove = targetRect.top - cardMarginsPx
  const heightBelow = visibleHeight - targetRect.top - targetRect.height - cardMarginsPx
  useLayoutEffect(() => message.current!.focus({ preventScroll: true }), [])
  useLayoutEffect(() => {
    const { scrollHeight, clientHeight, parentElement } = message.current!
    const neededHeight = parentElement!.offsetHeight + scrollHeight - clientHeight
    setAbove(neededHeight > heightBelow && heightAbove > heightBelow)
  }, [heightAbove, heightBelow])

  return (
    <div
      className={styles.card}
      data-above={isAbove || undefined}
      style={{ '--above': `${heightAbove}px`, '--below': `${heightBelow}px` } as CSSProperties}
    >
      <Appear delayMs={150} className={styles.content}>
        <div ref={message} className={styles.message} tabIndex={-1}>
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
