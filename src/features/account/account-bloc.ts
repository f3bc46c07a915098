import type { PickServices } from '../../core/services'
import { StateHolder } from '../../core/state-holder'
import { ideasFiltersPreference } from '../ideas'
import { pendingPhotos } from '../photo'
import type { SignInServices } from './sign-in-sheet'

type Services = SignInServices &
  PickServices<'preferences' | 'profile' | 'push' | 'remoteConfig' | 'settings'>

/** Account actions and services for the settings pages. */
export class AccountBloc extends StateHolder<object> {
  constructor(readonly services: Services) {
    super({})
    const { push, status, profile } = services
    // Anonymous users can delete their account only after they have saved something. Reloads the profile to
    // find out whether they have done so by now.
    if (profile.state.user?.isDefaultUser) void profile.load()
    // The user may have changed the notification permission in the browser's settings.
    this.onClose(status.onForeground(() => void push.setUpPushNotifications()))
  }

  /** Returns whether the user is signed out. */
  async signOut(): Promise<boolean> {
    const { auth, analytics } = this.services
    analytics.logAnalyticsEvent('sign_out_tapped')
    await auth.signOutRequested()
    return auth.state.signOutStatus === 'success'
  }

  async deleteAccount(): Promise<boolean> {
    const { auth, preferences } = this.services
    const { userId } = auth.state
    await auth.deleteAccountRequested()
    if (auth.state.signOutStatus !== 'success') return false
    // Removed first: the ideas of the new user are already loading, and would start with these filters.
    preferences.remove(ideasFiltersPreference)
    await pendingPhotos.deleteByUser(userId)
    return true
  }
}
