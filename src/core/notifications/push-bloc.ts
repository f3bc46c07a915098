import {
  askForNotifications,
  notificationPermission,
  onNotificationTapped,
  showNotification,
} from '../../platform/notifications'
import type { Use } from '../services'
import { StateHolder } from '../state-holder'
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
  /** The user has just refused: only the browser's own settings can change that now. */
  readonly permissionRequested: boolean
}

export interface PushServices extends Use<'api' | 'events' | 'analytics'> {
  readonly push: PushClient
  /** Opens what the data of a tapped message names. */
  readonly openLinks: (data: PushMessage['data']) => void
}

export class PushNotificationBloc extends StateHolder<PushNotificationState> {
  readonly #services: PushServices
  #stopListening: (() => void) | undefined

  constructor(services: PushServices) {
    super({ permission: notificationPermission(), permissionRequested: false })
    this.#services = services
    this.onClose(onNotificationTapped((data) => this.#tapped(data)))
    // Another user, another mailbox.
    this.onClose(services.events.on('UserChanged', () => void this.setUpPushNotifications()))
    this.onClose(() => this.#stopListening?.())
  }

  /** Listens once the user allows it. To be called at the start, and when the user may have changed their mind. */
  async setUpPushNotifications(): Promise<void> {
    const { api, push, analytics } = this.#services
    this.#stopListening?.()
    this.#stopListening = undefined
    this.emit({ permission: notificationPermission() })
    if (this.state.permission !== 'granted') return
    this.#stopListening = push.listen((message) => this.#received(message))
    const newToken = await push.getToken()
    analytics.setAnalyticsUserProperty('fcm_token', newToken)
    // Sent again at the next start.
    await api.request(UpdateRegistrationToken, { newToken }).catch(() => {})
  }

  async requestPushPermission(): Promise<void> {
    const permission = await askForNotifications()
    if (permission !== 'default')
      this.#services.analytics.setAnalyticsUserProperty('push_permission', permission)
    this.emit({ permissionRequested: permission === 'denied' })
    await this.setUpPushNotifications()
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
