import type { AnalyticsSource } from '../core/analytics/source'
import type { PageName, RouteEntry } from '../core/navigation/route'
import type { Text } from '../l10n'

/** Links lead to these pages already. A feature that builds one takes its arguments over into its own folder. */
declare module '../core/navigation/route' {
  interface PageArguments {
    '/puzzlesScreen': object
    '/feed': object
    '/photoDetailedScreen': { id: string }
    '/likeScreen': object
    /** Somebody by id or by name; without either the user's own profile. */
    '/userProfileScreen': { source: AnalyticsSource; userId?: string; username?: string }
  }
}

/** Stands for a tab until its feature has been built. */
export function comingTab<Name extends PageName>(name: Name, title: Text): RouteEntry<Name, unknown> {
  return {
    load: async () => {
      const { ComingTab } = await import('./coming-page')
      return { name, open: () => ({}), page: () => <ComingTab title={title} /> }
    },
  }
}

/** The same for a page that lies on others. */
export function comingPage<Name extends PageName>(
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
