import { type ReactNode, useCallback, useMemo, useRef } from 'react'
import type { Brick } from '../../../core/models/brick'
import { VirtualList, useIsWide } from '../../../design-system'
import styles from './brick-sections.module.css'

export interface BrickSection {
  readonly key: string
  readonly heading: ReactNode
  readonly bricks: readonly Brick[]
  /** Whether the section has a grey background. */
  readonly isDimmed?: boolean
}

interface BrickSectionsProps {
  sections: readonly BrickSection[]
  testId?: string
  /**
   * Renders a brick. `index` counts within the section. Use `useCallback`, so that rows don't render
   * needlessly.
   */
  children: (brick: Brick, index: number, section: BrickSection) => ReactNode
}

interface Row {
  readonly key: string
  readonly section: BrickSection
  /** Index of the row's first brick within the section; undefined if the row is the heading. */
  readonly startIndex?: number
  readonly bricks?: readonly Brick[]
}

/** A virtual list of bricks in sections with headings. */
export function BrickSections({ sections, testId, children }: BrickSectionsProps) {
  const container = useRef<HTMLDivElement>(null)
  const columns = useIsWide(container) ? 5 : 3
  const rows = useMemo(() => sections.flatMap((section) => rowsOf(section, columns)), [sections, columns])
  const renderRow = useCallback(
    ({ section, startIndex = 0, bricks }: Row) => (
      <div className={styles.row} data-dimmed={section.isDimmed || undefined}>
        {bricks ? (
          <div className={styles.tiles} style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}>
            {bricks.map((brick, index) => (
              <div key={brick.partId}>{children(brick, startIndex + index, section)}</div>
            ))}
          </div>
        ) : (
          section.heading
        )}
      </div>
    ),
    [children, columns],
  )
  return (
    <div ref={container} data-testid={testId}>
      <VirtualList rows={rows} keyOf={({ key }) => key} heightOf={({ bricks }) => (bricks ? 121 : 72)}>
        {renderRow}
      </VirtualList>
    </div>
  )
}

function rowsOf(section: BrickSection, columns: number): readonly Row[] {
  const { key, bricks } = section
  const rows: Row[] = [{ key, section }]
  for (let startIndex = 0; startIndex < bricks.length; startIndex += columns)
    rows.push({
      key: `${key} ${startIndex}`,
      section,
      startIndex,
      bricks: bricks.slice(startIndex, startIndex + columns),
    })
  return rows
}
