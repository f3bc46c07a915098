import type { AnalyticsSource } from '../../core/analytics/source'

declare module '../../core/navigation/route' {
  interface PageArguments {
    /** Somebody by id or by name; without either the user's own profile. */
    '/userProfileScreen': { source: AnalyticsSource; userId?: string; username?: string }
  }
}
