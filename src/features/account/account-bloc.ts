import type { PickServices } from '../../core/services'
import { StateHolder } from '../../core/state-holder'
import { ideasFiltersPreference } from '../ideas'
import { pendingPhotos } from '../photo'
import type { SignInServices } from './sign-in-sheet'

type Services = SignInServices &
  PickServices<'preferences' | 'profile' | 'push' | 'remoteConfig' | 'settings'>

/** What the settings can do about the user's account and this device. */
export class AccountBloc extends StateHolder<object> {
  constructor(readonly services: Services) {
    super({})
    const { push, status, profile } = services
    // They may have left something here since, which they can delete then.
    if (profile.state.user?.isDefaultUser) void profile.load()
    // The user may have been to the browser's own settings.
    this.onClose(status.onForeground(() => void push.setUpPushNotifications()))
  }

  /** Gives whether the user is somebody new now. */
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
    await pendingPhotos.deleteByUser(userId)
    preferences.remove(ideasFiltersPreference)
    return true
  }
}
