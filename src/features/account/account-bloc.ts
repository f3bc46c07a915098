import type { Use } from '../../core/services'
import { onChange, StateHolder } from '../../core/state-holder'
import { notificationPermission } from '../../platform/notifications'
import { ideasFeedSetup } from '../ideas'
import type { SignInServices } from './sign-in-sheet'

interface AccountState {
  readonly areNotificationsOn: boolean
}

type Services = SignInServices & Use<'preferences' | 'profile' | 'push' | 'settings' | 'status'>

/** What the settings can do about the user's account and this device. */
export class AccountBloc extends StateHolder<AccountState> {
  constructor(readonly services: Services) {
    super({ areNotificationsOn: notificationPermission() === 'granted' })
    const { push, status } = services
    this.onClose(push.subscribe(() => this.#look()))
    // The user may have been to the browser's own settings.
    this.onClose(
      onChange(
        status,
        ({ visibility }) => visibility,
        () => this.#look(),
      ),
    )
  }

  /** Gives whether the user is somebody new now. */
  async signOut(): Promise<boolean> {
    const { auth, analytics } = this.services
    analytics.logAnalyticsEvent('sign_out_tapped')
    await auth.signOutRequested()
    return auth.state.leaveStatus === 'success'
  }

  async deleteAccount(): Promise<boolean> {
    const { auth, preferences } = this.services
    await auth.deleteAccountRequested()
    if (auth.state.leaveStatus !== 'success') return false
    preferences.remove(ideasFeedSetup)
    return true
  }

  #look(): void {
    const areNotificationsOn = notificationPermission() === 'granted'
    if (areNotificationsOn && !this.state.areNotificationsOn) void this.services.push.setUpPushNotifications()
    this.emit({ areNotificationsOn })
  }
}
