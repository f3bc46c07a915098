import type { PageName, RouteEntry } from '../core/navigation/route'
import type { Text } from '../l10n'

/** Stands for a page until its feature has been built. */
export function coming<Name extends PageName>(
  name: Name,
  title: Text,
  entry: Pick<RouteEntry<Name, unknown>, 'tab' | 'transition'> = {},
): RouteEntry<Name, unknown> {
  return {
    ...entry,
    load: async () => {
      const { ComingPage } = await import('./coming-page')
      return { name, open: () => ({}), page: () => <ComingPage title={title} /> }
    },
  }
}
