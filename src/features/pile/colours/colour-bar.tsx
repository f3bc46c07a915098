import { useMemo, useRef } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { Chip, smoothScrollTo } from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import { countColours, filterBricks, transparencyFiltersFor } from '../bricks/brick-filter'
import type { BricksPageBloc } from '../bricks/bricks-page-bloc'
import styles from './colour-bar.module.css'
import { openTransparencySheet, TransparencyButton } from './transparency'

interface ColourBarProps {
  page: BricksPageBloc
  className?: string
}

/** Lets the user filter the bricks by colour and transparency. */
export function ColourBar({ page, className }: ColourBarProps) {
  const t = useText()
  const row = useRef<HTMLDivElement>(null)
  const scheme = useStateOf(page.services.scans.colours, ({ data }) => data ?? [])
  const bricks = useStateOf(page.pile, (state) => state.bricks)
  const { colour: chosenColour, transparency } = useStateOf(page, (state) => state.filter)
  const colours = useMemo(
    () => countColours(filterBricks(bricks, { colour: '', transparency }), scheme),
    [bricks, transparency, scheme],
  )

  const chooseTransparency = async () => {
    const filter = await openTransparencySheet(transparency, transparencyFiltersFor(bricks))
    if (filter) page.transparencyFilterChanged(filter)
    smoothScrollTo(row.current, { left: 0 })
  }
  const isLoading = useStateOf(page, ({ status }) => status === 'loading') && bricks.length === 0

  return (
    <div
      ref={row}
      className={className ? `${styles.bar} ${className}` : styles.bar}
      data-testid={isLoading ? 'colors_list_is_loading' : 'colors_list_is_loaded'}
    >
      {isLoading && [0, 1, 2, 3].map((index) => <span key={index} className={styles.placeholder} />)}
      {bricks.length > 0 && (
        <TransparencyButton filter={transparency} onTap={() => void chooseTransparency()} />
      )}
      {colours.map(({ name, color, count }, index) => (
        <Chip
          key={name}
          count={count}
          countTestId={`pmScanEditColorFilterItemCount_${index}`}
          colour={!chosenColour || chosenColour === name ? color : 'var(--grey-3)'}
          isChosen={chosenColour === name}
          className={transparency === 'transparent' ? styles.transparent : undefined}
          data-testid={`pmScanEditColorFilterItemName_${index}`}
          onClick={() => page.colorTapped(name)}
        >
          {catalogueName(t, name)}
        </Chip>
      ))}
    </div>
  )
}
