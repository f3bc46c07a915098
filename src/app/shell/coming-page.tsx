import type { Tab } from '../../core/navigation/navigator'
import { route } from '../../core/navigation/route'
import { useText } from '../../l10n'
import { tabNames } from './tab-names'

/** Stands on a tab until its feature has been built. */
export const comingRoute = route('/coming', { open: () => ({}), page: ComingPage })

function ComingPage({ args: { tab } }: { args: { tab: Tab } }) {
  const t = useText()
  return <h1 className="medium-27">{t(tabNames[tab])}</h1>
}
