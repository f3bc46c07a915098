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
    /** There are new notifications, or they were seen. Without a count it has to be asked for. */
    NotificationsChanged: { count?: number }
  }
}

interface PushNotificationState {
  readonly permission: ReturnType<typeof notificationPermission>
  /** Allowed, and not switched off again. */
  readonly isEnabled: boolean
}

interface PushServices extends PickServices<'api' | 'events' | 'analytics' | 'preferences' | 'status'> {
  readonly push: PushClient
  /** Opens what the data of a tapped message names. */
  readonly openLinks: (data: PushMessage['data']) => void
}

const disabledPreference = flagPreference('notificationsOffKey')

export class PushNotificationBloc extends StateHolder<PushNotificationState> {
  readonly #newestSetUp = this.createLatestGuard()
  #stopListening: (() => void) | undefined
  /** Once the server can reach this device through the browser's push service. */
  #hasPushSubscription = false

  constructor(private readonly services: PushServices) {
    super({ permission: 'default', isEnabled: false })
    this.#readPermission()
    this.onClose(onNotificationTapped((data) => this.#onTapped(data)))
    this.onClose(
      services.status.on('visibility', () => {
        const wasListening = Boolean(this.#stopListening)
        this.#updateListening()
        // What came meanwhile was shown, but the pages don't know of it.
        if (!wasListening && this.#stopListening) services.events.send('NotificationsChanged', {})
      }),
    )
    // Another user, another mailbox.
    this.onClose(services.events.on('UserChanged', () => void this.setUpPushNotifications()))
    this.onClose(
      services.events.on('ConnectionRestored', () => {
        if (!this.#hasPushSubscription) void this.setUpPushNotifications()
      }),
    )
    this.onClose(() => this.#stopListening?.())
  }

  /** Listens once the user allows it. To be called at the start, and when the user may have changed their mind. */
  async setUpPushNotifications(): Promise<void> {
    const { push } = this.services
    const isNewest = this.#newestSetUp()
    this.#disconnect()
    this.#hasPushSubscription = false
    this.#readPermission()
    if (!this.state.isEnabled) return
    this.#updateListening()
    const token = await push.getToken()
    // The user may have switched them off meanwhile.
    if (!isNewest()) return
    const isRegistered = await this.#registerToken(token)
    if (!isNewest()) return
    this.#hasPushSubscription = isRegistered && push.hasSubscription
    this.#updateListening()
  }

  /** The browser's permission can't be given back, but nothing comes any more. */
  async disable(): Promise<void> {
    const { push, preferences } = this.services
    preferences.set(disabledPreference, true)
    await this.setUpPushNotifications()
    await this.#registerToken(await push.unsubscribe())
  }

  /** Done as soon as the user has answered; the server learns of it meanwhile. */
  async requestPushPermission(): Promise<void> {
    this.services.preferences.set(disabledPreference, false)
    const permission = await requestNotificationPermission()
    if (permission !== 'default')
      this.services.analytics.setAnalyticsUserProperty('push_permission', permission)
    void this.setUpPushNotifications()
  }

  /** Phones stop a page that is hidden: while its line is open, the server would take it for one that hears. */
  #updateListening(): void {
    const { push, status } = this.services
    const shouldListen =
      this.state.isEnabled && (status.state.visibility === 'foreground' || !this.#hasPushSubscription)
    if (shouldListen) this.#stopListening ??= push.listen((message) => this.#onMessage(message))
    else this.#disconnect()
  }

  #disconnect(): void {
    this.#stopListening?.()
    this.#stopListening = undefined
  }

  /** Gives whether it knows now; if not, it is told when it is back. */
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
    if (notification)
      void showNotification({ ...notification, data }, (tapped) => this.#onTapped(tapped)).catch(() => {})
  }

  #onTapped(data: PushMessage['data']): void {
    this.services.events.send('NotificationsChanged', {})
    this.services.openLinks(data)
  }
}
