import { type CSSProperties, useCallback, useMemo, useRef } from 'react'
import type { PilePart } from '../../../../core/models/pile-part'
import { useStateOf } from '../../../../core/use-state-of'
import { Foot, Pressable, PrimaryButton, useChosenInMiddle } from '../../../../design-system'
import { brickName, useText } from '../../../../l10n'
import { PartEditTip } from '../../../part-tips'
import { openColourMenu } from '../../colours/colour-menu'
import { TransparencyIcon } from '../../colours/transparency'
import { tellIfLost } from '../../part-menu/change-part'
import { PartCropTile } from '../../tiles/crop-tile'
import { colourOf, countColours } from '../../parts/part-filter'
import { type PartSection, PartSections } from '../../tiles/part-sections'
import styles from './colour-step.module.css'
import { PickedButtons } from '../picked-buttons'
import { ReviewBar } from '../review-bar'
import type { ReviewStepProps } from '../review-page'

/** Last step of a review: one colour after the other. What doesn't belong there jumps out. */
export function ColourStepPage({ review, onBack, onDone }: ReviewStepProps) {
  const t = useText()
  const { scans, tips } = review.services
  const photo = useStateOf(review, ({ scan }) => scan!.imageUrl)
  const parts = useStateOf(review.pile, (state) => state.parts)
  const chosen = useStateOf(review, ({ selectedColor }) => selectedColor)
  const picked = useStateOf(review, (state) => state.picked)
  const scheme = useStateOf(scans, ({ colorScheme }) => colorScheme)
  const tabs = useRef<HTMLDivElement>(null)
  const page = useRef<HTMLDivElement>(null)
  useChosenInMiddle(tabs, chosen)

  const counts = useMemo(() => countColours(parts, scheme), [parts, scheme])
  const groups = review.colours.map((name) => {
    const known = counts.find((group) => group.name === name)
    return known ?? { name, count: 0, color: scheme.find((entry) => entry.name === name)?.color }
  })
  const next = groups[groups.findIndex(({ name }) => name === chosen) + 1]

  const sections = useMemo(
    () =>
      [false, true].flatMap((isTransparent): PartSection[] => {
        const some = parts.filter((part) => colourOf(part) === chosen && part.isTransparent === isTransparent)
        const heading = (
          <h2 className={styles.heading}>
            <TransparencyIcon filter={isTransparent ? 'transparent' : 'opaque'} />
            {isTransparent ? t('Transparent') : t('Opaque')}
          </h2>
        )
        const key = isTransparent ? 'Transparent' : 'Opaque'
        return some.length > 0 ? [{ key, heading, parts: some }] : []
      }),
    [parts, chosen, t],
  )

  const colour = useCallback(
    async (some: readonly PilePart[]) => {
      const choice = await openColourMenu(photo, some, scans.state.colorScheme)
      if (choice) await tellIfLost(review.pilePartsColored(some, choice))
    },
    [photo, scans, review],
  )
  const tap = useCallback(
    (part: PilePart) => (review.state.picked ? review.pileSelectionToggled(part) : void colour([part])),
    [review, colour],
  )
  const pick = useCallback((part: PilePart) => review.pileSelectionToggled(part), [review])
  const draw = useCallback(
    (part: PilePart, index: number, { key }: PartSection) => (
      <PartCropTile
        photo={photo}
        part={part}
        isPicked={picked ? picked.has(part.partId) : undefined}
        onTap={tap}
        onLongPress={pick}
        testId={`pmScanEditColor${key}Item_${index}`}
      />
    ),
    [photo, picked, tap, pick],
  )

  const choose = (name: string) => {
    review.pileColorSelected(name)
    page.current?.scrollTo(0, 0)
  }
  const later = () => {
    review.report.laterTapped(review)
    onDone()
  }

  return (
    <PartEditTip
      tips={tips}
      type="colorEdit"
      isDue={parts.length > 1}
      target="[data-testid^=pmScanEditColor]"
    >
      <div className={styles.page}>
        <ReviewBar title={t('Colors')} onBack={onBack} />
        <div ref={page} className={styles.content}>
          <div ref={tabs} role="tablist" aria-label={t('Colors')} className={styles.tabs}>
            {groups.map(({ name, color, count }) => (
              <Pressable
                key={name}
                role="tab"
                aria-selected={name === chosen}
                className={styles.tab}
                onClick={() => choose(name)}
              >
                <i style={{ background: color }} />
                {brickName(t, name)}
                <span className={styles.count}>{count}</span>
              </Pressable>
            ))}
          </div>
          <PartSections sections={sections}>{draw}</PartSections>
        </div>

        <Foot ground="var(--grey-1)">
          {picked ? (
            <PickedButtons
              review={review}
              action="Change color"
              onAction={() => void colour(review.pickedParts)}
              className={styles.change}
            />
          ) : (
            <>
              <PrimaryButton tone="grey" onClick={later}>
                {t('Later')}
              </PrimaryButton>
              <PrimaryButton onClick={() => (next ? choose(next.name) : onDone())}>
                {next ? t('Next') : t('Done!')}
                {next && <i className={styles.next} style={{ '--colour': next.color } as CSSProperties} />}
              </PrimaryButton>
            </>
          )}
        </Foot>
      </div>
    </PartEditTip>
  )
}
