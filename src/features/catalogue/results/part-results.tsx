import { type ReactNode, useEffect, useRef } from 'react'
import type { CatalogPart } from '../../../core/models/catalog-part'
import { useBackHandler } from '../../../core/navigation/use-back-handler'
import { useStateOf } from '../../../core/use-state-of'
import {
  ErrorState,
  Grid,
  NothingFound,
  Loader,
  PartCell,
  Pressable,
  PrimaryButton,
} from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import type { PartCategory, PartPreviews } from '../api'
import { partsByNumber } from '../guesses'
import type { PartBrowserBloc } from './part-browser-bloc'
import { PartDrawer } from './part-drawer'
import { groupsOf } from '../part-groups'
import styles from './part-results.module.css'

interface PartResultsProps {
  browser: PartBrowserBloc
  categories: readonly PartCategory[]
  previews?: PartPreviews
  onTap: (part: CatalogPart) => void
  onLongPress?: (part: CatalogPart) => void
  /** Number of the part to highlight, such as the current shape of an edited brick. */
  current?: string
  /** Whether to show how many bricks the user has in each group and category. */
  hasCounts?: boolean
  /** Shown above the list of all groups, or as the content of the group "Unknown". */
  children?: ReactNode
}

/** Shows the search results or, without a search, the selected group or category. */
export function PartResults(props: PartResultsProps) {
  const t = useText()
  const { browser } = props
  const count = useStateOf(browser, ({ results, searchStatus }) =>
    searchStatus === 'error' ? undefined : results?.length,
  )
  return (
    <>
      <div aria-live="polite">
        {count === 0 && <NothingFound onClear={() => browser.groupSelected(browser.state.group)} />}
        {!!count && <p className={styles.resultCount}>{t('resultsCount', { count })}</p>}
      </div>
      <ResultList {...props} />
    </>
  )
}

function ResultList({
  browser,
  categories,
  previews = {},
  hasCounts,
  children,
  ...cellProps
}: PartResultsProps) {
  const t = useText()
  const { group, category, query, results, searchStatus } = useStateOf(browser)
  const isOverview = group === 'All' || group === 'Guesses'
  const visibleCategories = isOverview ? categories : categories.filter((each) => each.group === group)
  const isInCategory = !isOverview && category !== '' && visibleCategories.length > 1
  const closeCategory = () => browser.categorySelected('')
  useBackHandler(isInCategory, closeCategory)
  useBackHandler(query !== '', () => browser.groupSelected(group))
  if (searchStatus === 'error') return <ErrorState onRetry={() => void browser.searchRequested()} />
  if (!results && searchStatus === 'loading') return <Loader placement="page" />
  if (results) return results.length > 0 && <PartsGrid parts={results} {...cellProps} />

  const countOf = (parts: readonly CatalogPart[]) =>
    hasCounts ? parts.reduce((sum, { userQuantity }) => sum + userQuantity, 0) : undefined

  if (isOverview)
    return (
      <>
        {children}
        <h2 className={styles.heading}>
          {group === 'All' ? t('All groups') : t('Nothing seems to fit?\nLet’s search by category')}
        </h2>
        {groupsOf(visibleCategories).map((name) => {
          const groupCategories = visibleCategories.filter((each) => each.group === name)
          const previewParts = partsByNumber(categories, previews[name]?.parts ?? [])
          return (
            <PartDrawer
              key={name}
              name={catalogueName(t, name)}
              count={countOf(groupCategories.flatMap(({ parts }) => parts))}
              parts={previewParts.length > 0 ? previewParts : pickVariedParts(groupCategories)}
              onTap={() => browser.groupSelected(name)}
            />
          )
        })}
      </>
    )
  if (group === 'Unknown')
    return (
      <>
        <h2 className={styles.heading}>{t('Marked as unknown')}</h2>
        {children}
      </>
    )

  const [firstCategory] = visibleCategories
  const shownCategory =
    visibleCategories.length === 1 ? firstCategory : visibleCategories.find(({ name }) => name === category)
  if (!shownCategory)
    return (
      <>
        <h2 className={styles.heading}>{catalogueName(t, group)}</h2>
        {visibleCategories.map(({ name, parts }) => {
          const previewParts = partsByNumber(categories, previews[group]?.categories[name] ?? [])
          return (
            <PartDrawer
              key={name}
              name={catalogueName(t, name)}
              count={countOf(parts)}
              parts={previewParts.length > 0 ? previewParts : parts}
              onTap={() => browser.categorySelected(name)}
            />
          )
        })}
      </>
    )
  return (
    <>
      <h2 className={styles.heading}>
        {visibleCategories.length > 1 && shownCategory.name !== group && (
          <Pressable className={styles.parentGroup} onClick={closeCategory}>
            {catalogueName(t, group)} /
          </Pressable>
        )}
        <span className={styles.category}>{catalogueName(t, shownCategory.name)}</span>
      </h2>
      <CategoryParts parts={shownCategory.parts} {...cellProps} />
      {visibleCategories.length > 1 && (
        <PrimaryButton size="s" tone="grey" icon="back-m" className={styles.back} onClick={closeCategory}>
          {catalogueName(t, group)}
        </PrimaryButton>
      )}
    </>
  )
}

/** Lists the parts of a category, and scrolls to the highlighted one. */
function CategoryParts({ parts, ...cellProps }: CellProps & { parts: readonly CatalogPart[] }) {
  const grid = useRef<HTMLDivElement>(null)
  useEffect(() => {
    grid.current?.querySelector('[data-mark=current]')?.scrollIntoView({ block: 'center' })
  }, [])
  return (
    <div ref={grid}>
      <PartsGrid parts={parts} {...cellProps} />
    </div>
  )
}

/** Returns four parts from as many categories as possible. */
function pickVariedParts(categories: readonly PartCategory[]): readonly CatalogPart[] {
  const first = categories.flatMap(({ parts }) => parts.slice(0, 1))
  const others = categories.flatMap(({ parts }) => parts.slice(1))
  return [...first, ...others].slice(0, 4)
}

type CellProps = Pick<PartResultsProps, 'onTap' | 'onLongPress' | 'current'>

interface PartsGridProps extends CellProps {
  parts: readonly CatalogPart[]
  /** Prefix of the cells' test ids, followed by their index. */
  testId?: string
}

export function PartsGrid({ parts, onTap, onLongPress, current, testId }: PartsGridProps) {
  const t = useText()
  return (
    <Grid columns={3} wideColumns={5} gap={8} className={styles.parts}>
      {parts.map((part, index) => (
        <PartCell
          key={part.partNumber}
          picture={part.imageUrl}
          size={part.size || t('No size')}
          number={part.partNumber}
          label={[
            catalogueName(t, part.name),
            `${part.size} ${part.partNumber}`.trim(),
            part.userQuantity && `×${part.userQuantity}`,
          ]
            .filter(Boolean)
            .join(', ')}
          badge={part.userQuantity ? `×${part.userQuantity}` : undefined}
          mark={part.partNumber === current ? 'current' : 'none'}
          testId={testId && `${testId}${index}`}
          onTap={() => onTap(part)}
          onLongPress={onLongPress && (() => onLongPress(part))}
        />
      ))}
    </Grid>
  )
}
