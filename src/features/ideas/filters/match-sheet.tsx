import { useState } from 'react'
import { type Text, useText } from '../../../l10n'
import type { PartsMatchFilter } from './filters'
import { FilterBarButton, FilterSheet } from './filter-sheet'
import styles from './match-sheet.module.css'

interface MatchBar {
  readonly filter: PartsMatchFilter
  readonly label: Text
  /** Share of the idea's parts that the user has, as text such as ">80%". */
  readonly range: string
  readonly offset: number
  readonly height: number
  readonly description: Text
  readonly testId: string
}

/** From loose to strict. The ideas of each filter include those of all stricter filters. */
const bars: readonly MatchBar[] = [
  {
    filter: 'everything',
    label: 'No filter',
    range: '>0%',
    offset: 0,
    height: 240,
    description: 'All the designs in Stavlin catalog',
    testId: 'noFilterPartsMatchBtn',
  },
  {
    filter: 'essentialParts',
    label: 'Loose',
    range: '>80%',
    offset: 70,
    height: 170,
    description: 'Key parts are on hand but decor can be missing',
    testId: 'looseFilterPartsMatchBtn',
  },
  {
    filter: 'allParts',
    label: 'Exact',
    range: '100%',
    offset: 140,
    height: 100,
    description: 'Designs that you have each and every part for',
    testId: 'exactFilterPartsMatchBtn',
  },
]

interface PartsMatchSheetProps {
  current: PartsMatchFilter
  onShow: (filter: PartsMatchFilter) => void
}

export function PartsMatchSheet({ current, onShow }: PartsMatchSheetProps) {
  const t = useText()
  const [chosen, setChosen] = useState(current)
  const chosenIndex = bars.findIndex(({ filter }) => filter === chosen)
  return (
    <FilterSheet
      title={<h2 className={styles.title}>{t('Parts match')}</h2>}
      description={t(bars[chosenIndex]!.description)}
      onShow={() => onShow(chosen)}
    >
      <div className={styles.bars}>
        {bars.map(({ filter, ...bar }, index) => (
          <FilterBarButton
            key={filter}
            {...bar}
            label={t(bar.label)}
            isChosen={index === chosenIndex}
            isIncluded={index > chosenIndex}
            onTap={() => setChosen(filter)}
          />
        ))}
      </div>
    </FilterSheet>
  )
}
