interface ShownNotification {
  readonly title: string
  readonly body: string
  /** Comes back when the notification is tapped. */
  readonly data: Readonly<Record<string, string>>
}

/** One message that reaches two windows is shown once: the second takes the place of the first. */
export function notificationOptionsOf({ title, body, data }: ShownNotification): NotificationOptions {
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
  shown: ShownNotification,
  onTapped: (data: ShownNotification['data']) => void,
): Promise<void> {
  const worker = await getServiceWorkerRegistration()
  const options = notificationOptionsOf(shown)
  if (worker?.active) return worker.showNotification(shown.title, options)
  const notification = new Notification(shown.title, options)
  notification.addEventListener('click', () => {
    window.focus()
    notification.close()
    onTapped(shown.data)
  })
}

/** How the browser can be reached while the page is closed; null where it can't. `serverKey` says who may. */
export async function subscribeToPush(serverKey: string): Promise<PushSubscriptionJSON | null> {
  const push = (await getServiceWorkerRegistration())?.pushManager
  if (!push) return null
  const options = { userVisibleOnly: true, applicationServerKey: serverKey }
  const subscription = await push.subscribe(options).catch(async (error: unknown) => {
    // The server has another key than before.
    if (!(error instanceof DOMException) || error.name !== 'InvalidStateError') throw error
    await unsubscribeFromPush()
    return push.subscribe(options)
  })
  return subscription.toJSON()
}

export async function unsubscribeFromPush(): Promise<void> {
  const worker = await getServiceWorkerRegistration()
  await (await worker?.pushManager?.getSubscription())?.unsubscribe()
}

/** The service worker sends `{ type: 'notification-tapped', data }`. */
export function onNotificationTapped(listener: (data: ShownNotification['data']) => void): () => void {
  const read = ({ data }: MessageEvent<{ type?: string; data: ShownNotification['data'] }>) => {
    if (data.type === 'notification-tapped') listener(data.data)
  }
  navigator.serviceWorker?.addEventListener('message', read)
  return () => navigator.serviceWorker?.removeEventListener('message', read)
}

/** Takes those away that the phone still shows. */
export async function clearNotifications(): Promise<void> {
  const worker = await getServiceWorkerRegistration()
  for (const notification of (await worker?.getNotifications()) ?? []) notification.close()
}
