import { tabs } from '../../core/navigation/stacks'
import type { PageNavigator } from '../../core/navigation/page-navigator'
import { useStateOf } from '../../core/use-state-of'
import styles from './shell.module.css'
import { TabBar } from './tab-bar'
import { TabStack } from './tab-stack'
import type { TabsBloc } from './tabs-bloc'

interface ShellProps {
  navigator: PageNavigator
  tabs: TabsBloc
}

export function Shell({ navigator, tabs: tabsBloc }: ShellProps) {
  const hasTabBar = useStateOf(tabsBloc, ({ isBarVisible }) => isBarVisible)
  return (
    <div className={styles.shell}>
      <main>
        {tabs.map((tab) => (
          <TabStack key={tab} tab={tab} navigator={navigator} hasTabBar={hasTabBar} />
        ))}
      </main>
      <TabBar navigator={navigator} tabs={tabsBloc} />
    </div>
  )
}
