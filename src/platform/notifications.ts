interface NotificationContent {
  readonly title: string
  readonly body: string
  /** Comes back when the notification is tapped. */
  readonly data: Readonly<Record<string, string>>
}

/** One message that reaches two windows is shown once: the second takes the place of the first. */
export function notificationOptionsOf({ title, body, data }: NotificationContent): NotificationOptions {
  return { body, data, icon: '/icons/icon-192.png', tag: JSON.stringify([title, body, data]) }
}

/** Refused where the browser may keep nothing. */
export async function getServiceWorkerRegistration(): Promise<ServiceWorkerRegistration | undefined> {
  return navigator.serviceWorker?.getRegistration().catch(() => undefined)
}

/** `missing`: iPhones have notifications only for apps on the home screen. */
export function notificationPermission(): NotificationPermission | 'missing' {
  return 'Notification' in globalThis ? Notification.permission : 'missing'
}

/** To be called in the handler of a tap. Who has refused once is not asked again by the browser. */
export async function requestNotificationPermission(): Promise<NotificationPermission> {
  return 'Notification' in globalThis ? Notification.requestPermission() : 'denied'
}

/** Phones want the service worker to show it; it then hands the tap to the page, see `onNotificationTapped`. */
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

/** How the browser can be reached while the page is closed; null where it can't. `serverKey` says who may. */
export async function subscribeToPush(serverKey: string): Promise<PushSubscriptionJSON | null> {
  const pushManager = (await getServiceWorkerRegistration())?.pushManager
  if (!pushManager) return null
  const options = { userVisibleOnly: true, applicationServerKey: serverKey }
  const subscription = await pushManager.subscribe(options).catch(async (error: unknown) => {
    // The server has another key than before.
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

/** The service worker sends `{ type: 'notification-tapped', data }`. */
export function onNotificationTapped(listener: (data: NotificationContent['data']) => void): () => void {
  const handleMessage = ({ data }: MessageEvent<{ type?: string; data: NotificationContent['data'] }>) => {
    if (data.type === 'notification-tapped') listener(data.data)
  }
  navigator.serviceWorker?.addEventListener('message', handleMessage)
  return () => navigator.serviceWorker?.removeEventListener('message', handleMessage)
}

/** Takes those away that the phone still shows. */
export async function clearNotifications(): Promise<void> {
  const registration = await getServiceWorkerRegistration()
  for (const notification of (await registration?.getNotifications()) ?? []) notification.close()
}
