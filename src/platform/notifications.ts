interface NotificationContent {
  readonly title: string
  readonly body: string
  /** Passed back to the app when the user taps the notification. */
  readonly data: Readonly<Record<string, string>>
}

/**
 * The tag makes a notification replace an identical one: a message that reaches two windows is shown only
 * once.
 */
export function notificationOptionsOf({ title, body, data }: NotificationContent): NotificationOptions {
  return { body, data, icon: '/icons/icon-192.png', tag: JSON.stringify([title, body, data]) }
}

/** Returns undefined if there is no service worker, or if the browser blocks site data. */
export async function getServiceWorkerRegistration(): Promise<ServiceWorkerRegistration | undefined> {
  return navigator.serviceWorker?.getRegistration().catch(() => undefined)
}

/** `missing`: the browser has no notifications. iPhones support them only for apps on the home screen. */
export function notificationPermission(): NotificationPermission | 'missing' {
  return 'Notification' in globalThis ? Notification.permission : 'missing'
}

/** Call this in the handler of a tap. Once the user has refused, the browser doesn't ask again. */
export async function requestNotificationPermission(): Promise<NotificationPermission> {
  return 'Notification' in globalThis ? Notification.requestPermission() : 'denied'
}

/**
 * Shows a notification through the service worker, as phones require. The service worker then reports the tap
 * to `onNotificationTapped`. `onTapped` is called only if there is no service worker.
 */
export async function showNotification(
  content: NotificationContent,
  onTapped: (data: NotificationContent['data']) => void,
): Promise<void> {
  const registration = await getServiceWorkerRegistration()
  const options = notificationOptionsOf(content)
  if (registration?.active) return registration.showNotification(content.title, options)
  const notification = new Notification(content.title, options)
  notification.addEventListener('click', () => {
    window.focus()
    notification.close()
    onTapped(content.data)
  })
}

/**
 * Returns what the server needs to send push messages to this browser; null if the browser doesn't support
 * them. `serverKey`: the server's public key.
 */
export async function subscribeToPush(serverKey: string): Promise<PushSubscriptionJSON | null> {
  const pushManager = (await getServiceWorkerRegistration())?.pushManager
  if (!pushManager) return null
  const options = { userVisibleOnly: true, applicationServerKey: serverKey }
  const subscription = await pushManager.subscribe(options).catch(async (error: unknown) => {
    // `InvalidStateError`: the browser is still subscribed with an older key of the server.
    if (!(error instanceof DOMException) || error.name !== 'InvalidStateError') throw error
    await unsubscribeFromPush()
    return pushManager.subscribe(options)
  })
  return subscription.toJSON()
}

export async function unsubscribeFromPush(): Promise<void> {
  const registration = await getServiceWorkerRegistration()
  await (await registration?.pushManager?.getSubscription())?.unsubscribe()
}

/**
 * Calls `listener` when the service worker reports a tap on a notification. Returns the unsubscribe function.
 */
export function onNotificationTapped(listener: (data: NotificationContent['data']) => void): () => void {
  const handleMessage = ({ data }: MessageEvent<{ type?: string; data: NotificationContent['data'] }>) => {
    if (data.type === 'notification-tapped') listener(data.data)
  }
  navigator.serviceWorker?.addEventListener('message', handleMessage)
  return () => navigator.serviceWorker?.removeEventListener('message', handleMessage)
}

/** Removes the app's notifications that the device still shows. */
export async function clearNotifications(): Promise<void> {
  const registration = await getServiceWorkerRegistration()
  for (const notification of (await registration?.getNotifications()) ?? []) notification.close()
}
