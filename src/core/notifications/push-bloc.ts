import {
  askForNotifications,
  notificationPermission,
  onNotificationTapped,
  showNotification,
} from '../../platform/notifications'
import type { Use } from '../services'
import { StateHolder } from '../state-holder'
import { flagPreference } from '../storage/preferences'
import { UpdateRegistrationToken } from './operations.generated'
import type { PushClient, PushMessage } from './server-push'

declare module '../events' {
  interface AppEvents {
    /** There are new notifications, or they were seen. Without a count it has to be asked for. */
    NotificationsChanged: { count?: number }
  }
}

export interface PushNotificationState {
  readonly permission: NotificationPermission
  /** Allowed, and not switched off again. */
  readonly isOn: boolean
}

export interface PushServices extends Use<'api' | 'events' | 'analytics' | 'preferences'> {
  readonly push: PushClient
  /** Opens what the data of a tapped message names. */
  readonly openLinks: (data: PushMessage['data']) => void
}

const offPreference = flagPreference('notificationsOffKey')

export class PushNotificationBloc extends StateHolder<PushNotificationState> {
  readonly #services: PushServices
  readonly #newestSetUp = this.newest()
  #stopListening: (() => void) | undefined

  constructor(services: PushServices) {
    super({ permission: 'default', isOn: false })
    this.#services = services
    this.#readPermission()
    this.onClose(onNotificationTapped((data) => this.#tapped(data)))
    // Another user, another mailbox.
    this.onClose(services.events.on('UserChanged', () => void this.setUpPushNotifications()))
    this.onClose(() => this.#stopListening?.())
  }

  /** Listens once the user allows it. To be called at the start, and when the user may have changed their mind. */
  async setUpPushNotifications(): Promise<void> {
    const { push } = this.#services
    const isNewest = this.#newestSetUp()
    this.#stopListening?.()
    this.#stopListening = undefined
    this.#readPermission()
    if (!this.state.isOn) return
    this.#stopListening = push.listen((message) => this.#received(message))
    const token = await push.getToken()
    // The user may have switched them off meanwhile.
    if (isNewest()) await this.#tellServer(token)
  }

  /** The browser's permission can't be given back, but nothing comes any more. */
  async switchOff(): Promise<void> {
    const { push, preferences } = this.#services
    preferences.set(offPreference, true)
    await this.setUpPushNotifications()
    await this.#tellServer(await push.giveUp())
  }

  /** Done as soon as the user has answered; the server learns of it meanwhile. */
  async requestPushPermission(): Promise<void> {
    this.#services.preferences.set(offPreference, false)
    const permission = await askForNotifications()
    if (permission !== 'default')
      this.#services.analytics.setAnalyticsUserProperty('push_permission', permission)
    void this.setUpPushNotifications()
  }

  /** Sent again at the next start. */
  async #tellServer(newToken: string): Promise<void> {
    await this.#services.api.request(UpdateRegistrationToken, { newToken }).catch(() => {})
  }

  #readPermission(): void {
    const permission = notificationPermission()
    const isOff = this.#services.preferences.get(offPreference)
    this.emit({ permission, isOn: permission === 'granted' && !isOff })
  }

  #received({ notification, data }: PushMessage): void {
    this.#services.events.send('NotificationsChanged', {})
    if (notification)
      void showNotification({ ...notification, data }, (tapped) => this.#tapped(tapped)).catch(() => {})
  }

  #tapped(data: PushMessage['data']): void {
    this.#services.events.send('NotificationsChanged', {})
    this.#services.openLinks(data)
  }
}
