import type { AnalyticsSource } from '../../core/analytics/source'
import type { UserProfile } from '../../core/models/user-profile'

/** Somebody by id or by name; without either the user's own profile. */
export interface ProfileArguments {
  source: AnalyticsSource
  userId?: string
  username?: string
  /** What the list knows that leads here: it is shown at once. */
  user?: UserProfile
}

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/userProfileScreen': ProfileArguments
    '/profileEditScreen': object
  }
}
