import type { AnalyticsSource } from '../core/analytics/source'
import type { PageName, RouteEntry } from '../core/navigation/route'
import type { Text } from '../l10n'

/** Pages whose features are still being built. One that stands takes its arguments over, beside its route. */
declare module '../core/navigation/route' {
  interface PageArguments {
    /** Somebody by id or by name; without either the user's own profile. */
    '/userProfileScreen': { source: AnalyticsSource; userId?: string; username?: string }
    '/profileEditScreen': object
    '/settingsScreen': object
    '/accountScreenScreen': object
    '/aboutAppScreen': object
  }
}

/** Stands for a tab until its feature has been built. */
export function comingTab<Name extends PageName>(name: Name, title: Text): RouteEntry<Name> {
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
  entry: Omit<RouteEntry<Name>, 'load'> = {},
): RouteEntry<Name> {
  return {
    ...entry,
    load: async () => {
      const { ComingPage } = await import('./coming-page')
      return { name, open: () => ({}), page: () => <ComingPage title={title} /> }
    },
  }
}
