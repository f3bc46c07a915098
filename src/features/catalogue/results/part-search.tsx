import { useStateOf } from '../../../core/use-state-of'
import { type GroupTab, GroupTabs, SearchField } from '../../../design-system'
import { useText } from '../../../l10n'
import type { PartCategory } from '../api'
import { groupsOf, groupTab } from '../part-groups'
import type { PartBrowserBloc } from './part-browser-bloc'

interface PartSearchProps {
  browser: PartBrowserBloc
  categories: readonly PartCategory[]
  /** Stands before the groups of the categories. */
  firstTab: GroupTab<string>
  /** Stands behind them. */
  lastTab?: GroupTab<string> | false
  /** The parts below are scrolled. */
  isCollapsed: boolean
  background?: 'white' | 'grey'
  /** Of the field. */
  className?: string
}

/** Above many parts: a field that finds any of them, and the groups to choose from. */
export function PartSearch({
  browser,
  categories,
  firstTab,
  lastTab,
  isCollapsed,
  background,
  className,
}: PartSearchProps) {
  const t = useText()
  const { group, query, searchStatus } = useStateOf(browser)
  return (
    <>
      <div className={className}>
        <SearchField
          value={query}
          onChange={(text) => browser.textChanged(text)}
          onSearch={() => void browser.searchRequested()}
          isSearching={searchStatus === 'loading'}
          placeholder={t('Shape, size, type')}
          forParts
          background={background}
        />
      </div>
      {!query && (
        <GroupTabs
          groups={[
            firstTab,
            ...groupsOf(categories).map((name) => groupTab(name, t)),
            ...(lastTab ? [lastTab] : []),
          ]}
          chosen={group}
          onChoose={(name) => browser.groupSelected(name)}
          collapseMode={isCollapsed ? 'folded' : undefined}
        />
      )}
    </>
  )
}
