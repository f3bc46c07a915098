import type { AnalyticsSource } from '../../core/analytics/source'
import type { UserProfile } from '../../core/models/user-profile'

/** The user whose profile to open, by id or name. Without either, the signed-in user's profile tab opens. */
export interface ProfileArguments {
  source: AnalyticsSource
  userId?: string
  username?: string
  /** The user's data from the previous page, shown until the profile has loaded. */
  user?: UserProfile
}

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/userProfileScreen': ProfileArguments
    '/profileEditScreen': object
  }
}
