import { type CSSProperties, useMemo, useRef } from 'react'
import { useStateOf } from '../../../../core/use-state-of'
import { FloatingFooter, Pressable, PrimaryButton, useCentredSelection } from '../../../../design-system'
import { catalogueName, useText } from '../../../../l10n'
import { PartEditTip } from '../../../part-tips'
import { countColours } from '../../bricks/brick-filter'
import { ColourSections, changeColour } from './colour-sections'
import styles from './colour-step.module.css'
import { PickedButtons } from '../picked-buttons'
import { ReviewBar } from '../review-bar'
import type { ReviewStepProps } from '../review-page'

/**
 * Last step of a review, in which the user checks the colours. Bricks of the same colour are shown together,
 * so that wrong ones stand out.
 */
export function ColourStepPage({ review, onBack, onDone }: ReviewStepProps) {
  const t = useText()
  const { scans, tips } = review.services
  const bricks = useStateOf(review.pile, (state) => state.bricks)
  const chosenColour = useStateOf(review, ({ selectedColor }) => selectedColor)
  const picked = useStateOf(review, (state) => state.picked)
  const scheme = useStateOf(scans.colours, ({ data }) => data ?? [])
  const tabs = useRef<HTMLDivElement>(null)
  const page = useRef<HTMLDivElement>(null)
  useCentredSelection(tabs, chosenColour)

  const counts = useMemo(() => countColours(bricks, scheme), [bricks, scheme])
  const colours = review.colours.map((name) => {
    const counted = counts.find((colour) => colour.name === name)
    return counted ?? { name, count: 0, color: scheme.find((entry) => entry.name === name)?.color }
  })
  const nextColour = colours[colours.findIndex(({ name }) => name === chosenColour) + 1]

  const chooseColour = (name: string) => {
    review.colorSelected(name)
    page.current?.scrollTo(0, 0)
  }
  const finishLater = () => {
    review.analytics.laterTapped(review)
    onDone()
  }

  return (
    <PartEditTip
      tips={tips}
      type="colorEdit"
      isDue={bricks.length > 1}
      targetSelector="[data-testid^=pmScanEditColor]"
    >
      <div className={styles.page}>
        <ReviewBar title={t('Colors')} onBack={onBack} />
        <div ref={page} className={styles.content}>
          <div ref={tabs} role="tablist" aria-label={t('Colors')} className={styles.tabs}>
            {colours.map(({ name, color, count }) => (
              <Pressable
                key={name}
                role="tab"
                aria-selected={name === chosenColour}
                className={styles.tab}
                onClick={() => chooseColour(name)}
              >
                <i style={{ background: color }} />
                {catalogueName(t, name)}
                <span className={styles.count}>{count}</span>
              </Pressable>
            ))}
          </div>
          <ColourSections review={review} />
        </div>

        <FloatingFooter background="var(--grey-1)">
          {picked ? (
            <PickedButtons
              review={review}
              action="Change color"
              onAction={() => void changeColour(review, review.pickedBricks)}
              className={styles.change}
            />
          ) : (
            <>
              <PrimaryButton tone="grey" onClick={finishLater}>
                {t('Later')}
              </PrimaryButton>
              <PrimaryButton
                key={chosenColour}
                name="next"
                onClick={() => (nextColour ? chooseColour(nextColour.name) : onDone())}
              >
                {nextColour ? t('Next') : t('Done!')}
                {nextColour && (
                  <i className={styles.next} style={{ '--colour': nextColour.color } as CSSProperties} />
                )}
              </PrimaryButton>
            </>
          )}
        </FloatingFooter>
      </div>
    </PartEditTip>
  )
}
