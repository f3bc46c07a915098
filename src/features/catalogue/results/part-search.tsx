import { useStateOf } from '../../../core/use-state-of'
import { type GroupTab, GroupTabs, SearchField } from '../../../design-system'
import { useText } from '../../../l10n'
import type { PartCategory } from '../api'
import { groupsOf, groupTab } from '../part-groups'
import type { PartBrowserBloc } from './part-browser-bloc'

interface PartSearchProps {
  browser: PartBrowserBloc
  categories: readonly PartCategory[]
  /** Shown before the tabs of the groups. */
  firstTab: GroupTab<string>
  /** Shown after the tabs of the groups. */
  lastTab?: GroupTab<string> | false
  /** Whether to shrink the tabs because the list below is scrolled. */
  isCollapsed: boolean
  background?: 'white' | 'grey'
  /** Class of the search field's container. */
  className?: string
}

/** A search field for parts, and tabs for their groups. */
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
