import { useState } from 'react'
import { Pressable } from '../../../design-system'
import { type Text, useText } from '../../../l10n'
import { type IdeaSize, ideaSizes } from './filters'
import { FilterBarButton, FilterSheet } from './filter-sheet'
import styles from './size-sheet.module.css'

interface SizeBar {
  readonly label: Text
  /** Number of bricks in the ideas of this size, as text. */
  readonly range: string
  readonly height: number
  readonly description: Text
  readonly testId: string
}

const bars: Record<IdeaSize, SizeBar> = {
  SMALL: {
    label: 'Small',
    range: '<75',
    height: 80,
    description: 'Designs of less than 75 parts',
    testId: 'smallSizeFilterPartsMatchBtn',
  },
  MEDIUM: {
    label: 'Medium',
    range: '75…250',
    height: 160,
    description: 'Designs consisting of 75 to 250 parts',
    testId: 'mediumSizeFilterPartsMatchBtn',
  },
  LARGE: {
    label: 'Large',
    range: '>250',
    height: 240,
    description: 'Designs larger than 250 parts',
    testId: 'largeSizeFilterPartsMatchBtn',
  },
}

interface BuildableSizeSheetProps {
  current: IdeaSize | null
  /** `size`: null for all sizes. */
  onShow: (size: IdeaSize | null) => void
}

export function BuildableSizeSheet({ current, onShow }: BuildableSizeSheetProps) {
  const t = useText()
  const [chosen, setChosen] = useState(current)
  return (
    <FilterSheet
      title={
        <h2>
          <Pressable className={styles.title} onClick={() => setChosen(null)}>
            {t('Size')}
          </Pressable>
        </h2>
      }
      description={t(chosen ? bars[chosen].description : 'Designs of all sizes')}
      onShow={() => onShow(chosen)}
    >
      <div className={styles.bars}>
        {ideaSizes.map((size) => (
          <FilterBarButton
            key={size}
            {...bars[size]}
            label={t(bars[size].label)}
            isChosen={size === chosen}
            onTap={() => setChosen(size === chosen ? null : size)}
          />
        ))}
      </div>
    </FilterSheet>
  )
}
