import {
  requestNotificationPermission,
  notificationPermission,
  onNotificationTapped,
  showNotification,
} from '../../platform/notifications'
import type { PickServices } from '../services'
import { StateHolder } from '../state-holder'
import { flagPreference } from '../storage/preferences'
import { UpdateRegistrationToken } from './operations.generated'
import type { PushClient, PushMessage } from './server-push'

declare module '../events' {
  interface AppEvents {
    /**
     * Notifications have arrived or were read. `count`: number of unread ones; undefined if it has to be
     * reloaded.
     */
    NotificationsChanged: { count?: number }
  }
}

interface PushNotificationState {
  readonly permission: ReturnType<typeof notificationPermission>
  /** Whether the user allows notifications and has not turned them off in the app. */
  readonly isEnabled: boolean
}

interface PushServices extends PickServices<'api' | 'events' | 'analytics' | 'preferences' | 'status'> {
  readonly pushClient: PushClient
  /** Opens the page to which a tapped notification leads. */
  readonly openLinks: (data: PushMessage['data']) => void
}

const disabledPreference = flagPreference('notificationsOffKey')

export class PushNotificationBloc extends StateHolder<PushNotificationState> {
  readonly #latestSetUp = this.createLatestGuard()
  #stopListening: (() => void) | undefined
  /** Whether the server can reach this device through the browser's push service. */
  #hasPushSubscription = false
  #hasSetUpFailed = false

  constructor(private readonly services: PushServices) {
    super({ permission: 'default', isEnabled: false })
    this.#readPermission()
    this.onClose(onNotificationTapped((data) => this.#onTapped(data)))
    this.onClose(
      services.status.on('visibility', (visibility) => {
        const wasListening = Boolean(this.#stopListening)
        this.#updateListening()
        // Messages that arrived while the app was hidden were only shown as notifications. The open pages
        // still show the old counts.
        if (!wasListening && this.#stopListening) services.events.send('NotificationsChanged', {})
        if (visibility === 'foreground' && this.#hasSetUpFailed) void this.setUpPushNotifications()
      }),
    )
    // The device has to be registered for the new user.
    this.onClose(services.events.on('UserChanged', () => void this.setUpPushNotifications()))
    this.onClose(
      services.events.on('ConnectionRestored', () => {
        if (!this.#hasPushSubscription) void this.setUpPushNotifications()
      }),
    )
    this.onClose(() => this.#stopListening?.())
  }

  /**
   * Starts or stops receiving messages. Called at the start and whenever the permission, the user or the
   * language may have changed.
   */
  async setUpPushNotifications(): Promise<void> {
    const { pushClient } = this.services
    const isLatest = this.#latestSetUp()
    this.#disconnect()
    this.#hasPushSubscription = this.#hasSetUpFailed = false
    this.#readPermission()
    if (!this.state.isEnabled) return
    this.#updateListening()
    const token = await pushClient.getToken().catch(() => null)
    // The user may have turned notifications off meanwhile.
    if (!isLatest()) return
    const isRegistered = token !== null && (await this.#registerToken(token))
    if (!isLatest()) return
    this.#hasSetUpFailed = !isRegistered
    this.#hasPushSubscription = isRegistered && pushClient.hasSubscription
    this.#updateListening()
  }

  /** Stops all messages. The browser's permission stays, because an app can't give it back. */
  async disable(): Promise<void> {
    const { pushClient, preferences } = this.services
    preferences.set(disabledPreference, true)
    await this.setUpPushNotifications()
    await this.#registerToken(await pushClient.unsubscribe())
  }

  /**
   * Resolves as soon as the user has allowed or refused notifications. The device is registered in the
   * background.
   */
  async requestPushPermission(): Promise<void> {
    this.services.preferences.set(disabledPreference, false)
    const permission = await requestNotificationPermission()
    if (permission !== 'default')
      this.services.analytics.setAnalyticsUserProperty('push_permission', permission)
    void this.setUpPushNotifications()
  }

  /**
   * Connects to the server while the app is visible, or always if there is no push subscription. Phones
   * suspend hidden pages and their connections.
   */
  #updateListening(): void {
    const { pushClient, status } = this.services
    const shouldListen =
      this.state.isEnabled && (status.state.visibility === 'foreground' || !this.#hasPushSubscription)
    if (shouldListen) this.#stopListening ??= pushClient.listen((message) => this.#onMessage(message))
    else this.#disconnect()
  }

  #disconnect(): void {
    this.#stopListening?.()
    this.#stopListening = undefined
  }

  /** Returns whether the server has stored the token. */
  #registerToken(newToken: string): Promise<boolean> {
    return this.services.api.request(UpdateRegistrationToken, { newToken }).then(
      () => true,
      () => false,
    )
  }

  #readPermission(): void {
    const permission = notificationPermission()
    const isDisabled = this.services.preferences.get(disabledPreference)
    this.emit({ permission, isEnabled: permission === 'granted' && !isDisabled })
  }

  #onMessage({ notification, data }: PushMessage): void {
    this.services.events.send('NotificationsChanged', {})
    // With a push subscription, the service worker gets the message too and shows it. Safari would show both.
    if (notification && !this.#hasPushSubscription)
      void showNotification({ ...notification, data }, (tapped) => this.#onTapped(tapped)).catch(() => {})
  }

  #onTapped(data: PushMessage['data']): void {
    this.services.events.send('NotificationsChanged', {})
    this.services.openLinks(data)
  }
}
