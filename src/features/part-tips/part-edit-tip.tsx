import { type CSSProperties, type ReactNode, useEffect, useRef, useState } from 'react'
import { useStateOf } from '../../core/use-state-of'
import { Appear, PrimaryButton, Spotlight } from '../../design-system'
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
const settling = 300

interface PartEditTipProps {
  tips: PartEditTipsBloc
  type: TipType
  /** What the tip is about can be seen. */
  isDue: boolean
  /** Where it is: the first element that fits. */
  target: string
  children: ReactNode
}

/** Once each, a tip explains a gesture: all but one thing fades, and the words stand beside it. */
export function PartEditTip({ tips, type: first, isDue, target, children }: PartEditTipProps) {
  const t = useText()
  const place = useRef<HTMLDivElement>(null)
  const seen = useStateOf(tips)
  const [spot, setSpot] = useState<{ left: number; top: number; width: number; height: number }>()
  // Whoever knows how to take a brick out learns at once how to change it.
  const type = first === 'partRemove' && seen.partRemove ? 'partEdit' : first
  const isShown = isDue && !seen[type]
  const isCovering = isShown && spot !== undefined
  useEffect(() => (isCovering ? tips.pageCovered() : undefined), [isCovering, tips])

  useEffect(() => {
    if (!isShown) return
    const timer = setTimeout(() => {
      const element = place.current?.querySelector(target)
      if (!element) return
      const page = place.current!.getBoundingClientRect()
      const { left, top, width, height } = element.getBoundingClientRect()
      setSpot({ left: left - page.left, top: top - page.top, width, height })
    }, settling)
    return () => clearTimeout(timer)
  }, [isShown, target])

  return (
    <div ref={place} className={styles.place}>
      {children}
      {isCovering && (
        <div
          className={styles.cover}
          style={{ '--top': `${spot.top}px`, '--bottom': `${spot.top + spot.height}px` } as CSSProperties}
        >
          <Spotlight target={spot} veil="white" />
          <div key={type} ref={(card) => keepInSight(card, spot.top)} className={styles.card}>
            <Appear after={150} className={styles.words}>
              <h2 className={styles.title}>{t(texts[type].title)}</h2>
              <p className={styles.text}>{t(texts[type].text)}</p>
              <PrimaryButton
                size="s"
                data-testid={texts[type].testId}
                onClick={() => tips.partEditTipShown(type)}
              >
                {t('Got it')}
              </PrimaryButton>
            </Appear>
          </div>
        </div>
      )}
    </div>
  )
}

/** On a small screen the words may have no room below what they are about. */
function keepInSight(card: HTMLElement | null, roomAbove: number): void {
  if (!card) return
  const { bottom, height } = card.getBoundingClientRect()
  if (bottom > innerHeight && roomAbove > height) card.dataset.above = ''
}
