import { type MouseEvent, useRef } from 'react'
import type { Tab } from '../../core/navigation/navigator'
import type { PageNavigator } from '../../core/navigation/page-navigator'
import { currentPage, tabs } from '../../core/navigation/stacks'
import { useStateOf } from '../../core/use-state-of'
import { Icon, type IconName } from '../../design-system/icon/icon'
import { useText } from '../../l10n'
import { scrollToTop } from '../../design-system/scroll/scroll-to-top'
import { doubleTapMs } from '../../design-system/tap-guard/tap-guard'
import { soundFeedback } from '../../platform/sound-feedback'
import styles from './tab-bar.module.css'
import { tabNames } from './tab-names'
import type { TabsBloc } from './tabs-bloc'

const items: Record<Tab, { icon: IconName; selectedIcon: IconName; testId?: string }> = {
  workshop: { icon: 'workshop-tab', selectedIcon: 'workshop-tab-selected' },
  ideas: { icon: 'ideas-tab', selectedIcon: 'ideas-tab-selected' },
  puzzles: { icon: 'puzzle-tab', selectedIcon: 'puzzle-tab-selected' },
  network: { icon: 'planet-tab', selectedIcon: 'planet-tab-selected', testId: 'mediaTab' },
  profile: { icon: 'face-tab', selectedIcon: 'face-tab-selected', testId: 'profileTab' },
}

/** On the first page of these tabs, another tap on the tab scrolls to the top. */
const feedTabs: readonly Tab[] = ['ideas', 'puzzles', 'network']

export function TabBar({ navigator, tabs: tabsBloc }: { navigator: PageNavigator; tabs: TabsBloc }) {
  const t = useText()
  const { isBarVisible, hasProfileDot } = useStateOf(tabsBloc)
  const selectedTab = useStateOf(navigator, (state) => state.tab)
  /** When the user last changed to another tab. */
  const selectedAt = useRef(-Infinity)

  function handleTap(tab: Tab, { timeStamp }: MouseEvent) {
    const page = currentPage(navigator.state)
    // The second tap of a double tap must not close the pages that the first one has shown.
    if (tab === selectedTab && timeStamp - selectedAt.current < doubleTapMs) return
    if (tab !== selectedTab) {
      soundFeedback.playHapticFeedback('lightImpact')
      navigator.selectTab(tab)
      selectedAt.current = timeStamp
    } else if (!navigator.isFirst(page)) navigator.popToFirst()
    else if (feedTabs.includes(tab)) scrollToTop(document.getElementById(page.descriptor.id)!)
  }

  return (
    <div className={styles.container}>
      <nav className={styles.bar} data-shown={isBarVisible || undefined} inert={!isBarVisible}>
        {tabs.map((tab) => {
          const { icon, selectedIcon, testId } = items[tab]
          const isSelected = tab === selectedTab
          return (
            <button
              key={tab}
              type="button"
              className={styles.item}
              aria-label={t(tabNames[tab])}
              aria-current={isSelected ? 'page' : undefined}
              data-tab={tab}
              data-testid={testId}
              onPointerDown={() => void navigator.state.pages[tab].at(-1)?.load()}
              onClick={(event) => handleTap(tab, event)}
            >
              <Icon name={isSelected ? selectedIcon : icon} />
              {tab === 'profile' && (
                <span
                  className={styles.dot}
                  data-shown={hasProfileDot || undefined}
                  data-testid="tabDotNotification"
                />
              )}
            </button>
          )
        })}
      </nav>
    </div>
  )
}
