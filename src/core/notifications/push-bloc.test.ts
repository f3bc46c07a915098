import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppStatusBloc } from '../settings/app-status-bloc'
import { failOffline, testServices } from '../testing'
import { UpdateRegistrationToken } from './operations.generated'
import { PushNotificationBloc } from './push-bloc'
import type { PushClient } from './server-push'

beforeEach(() => {
  vi.stubGlobal('navigator', {})
  vi.stubGlobal('Notification', { permission: 'granted', requestPermission: async () => 'granted' })
})
afterEach(() => vi.unstubAllGlobals())

function openPush(client: Partial<PushClient>, stored: Readonly<Record<string, string>> = {}) {
  const services = testServices(stored)
  services.mockOperation(UpdateRegistrationToken, () => ({}))
  const status = new AppStatusBloc({ ...services, api: { ...services.api, onRequestEnded() {} } })
  const push = new PushNotificationBloc({
    ...services,
    status,
    pushClient: {
      hasSubscription: false,
      getToken: async () => 'here',
      unsubscribe: async () => 'nowhere',
      listen: () => () => {},
      ...client,
    },
    openLinks: () => {},
  })
  return { services, status, push }
}

it('turns notifications on and off without waiting for the server', async () => {
  let resolveToken = (_token: string) => {}
  const getToken = () => new Promise<string>((resolve) => (resolveToken = resolve))
  const { services, push } = openPush({ getToken }, { notificationsOffKey: 'true' })
  expect(push.state.isEnabled).toBe(false)
  await push.requestPushPermission()
  expect(push.state.isEnabled).toBe(true)

  await push.disable()
  resolveToken('here')
  await new Promise((resolve) => setTimeout(resolve))
  expect(push.state.isEnabled).toBe(false)
  expect(services.requestsOf(UpdateRegistrationToken)).toEqual([{ newToken: 'nowhere' }])
})

it.each([
  {
    device: 'with a push subscription',
    hasSubscription: true,
    isRegistered: true,
    hiddenConnections: 0,
  },
  { device: 'without a push subscription', hasSubscription: false, isRegistered: true, hiddenConnections: 1 },
  {
    device: 'that could not be registered',
    hasSubscription: true,
    isRegistered: false,
    hiddenConnections: 1,
  },
])(
  'has $hiddenConnections connections while hidden, on a device $device',
  async ({ hasSubscription, isRegistered, hiddenConnections }) => {
    let connections = 0
    const listen = () => {
      connections++
      return () => void connections--
    }
    const { services, status, push } = openPush({ hasSubscription, listen })
    if (!isRegistered) services.mockOperation(UpdateRegistrationToken, failOffline)
    await push.setUpPushNotifications()
    expect(connections).toBe(1)
    status.appVisibilityChanged('background')
    expect(connections).toBe(hiddenConnections)
    const onNotificationsChanged = vi.fn()
    services.events.on('NotificationsChanged', onNotificationsChanged)
    status.appVisibilityChanged('foreground')
    expect(connections).toBe(1)
    expect(onNotificationsChanged).toHaveBeenCalledTimes(1 - hiddenConnections)

    // The user may leave the app before the set-up has finished.
    const isSetUp = push.setUpPushNotifications()
    status.appVisibilityChanged('background')
    await isSetUp
    expect(connections).toBe(hiddenConnections)
    await push.disable()
    status.appVisibilityChanged('foreground')
    expect(connections).toBe(0)
  },
)

it.each([true, false])(
  'leaves a message to the push service if there is a subscription (%s), because Safari would show both',
  async (hasSubscription) => {
    const shownTitles: string[] = []
    class FakeNotification extends EventTarget {
      static readonly permission = 'granted'
      constructor(title: string) {
        super()
        shownTitles.push(title)
      }
    }
    vi.stubGlobal('Notification', FakeNotification)
    let receive: Parameters<PushClient['listen']>[0] = () => {}
    const listen: PushClient['listen'] = (onMessage) => {
      receive = onMessage
      return () => {}
    }
    const { services, push } = openPush({ hasSubscription, listen })
    await push.setUpPushNotifications()
    const onNotificationsChanged = vi.fn()
    services.events.on('NotificationsChanged', onNotificationsChanged)
    receive({ notification: { title: '@mira', body: 'liked your photo' }, data: {} })
    await new Promise((resolve) => setTimeout(resolve))
    expect(shownTitles).toEqual(hasSubscription ? [] : ['@mira'])
    expect(onNotificationsChanged).toHaveBeenCalledOnce()
  },
)

it('registers the device as soon as the server is reachable again', async () => {
  const { services, push } = openPush({ hasSubscription: true })
  services.mockOperation(UpdateRegistrationToken, failOffline)
  await push.setUpPushNotifications()
  services.mockOperation(UpdateRegistrationToken, () => ({}))
  for (let time = 0; time < 2; time++) {
    services.events.send('ConnectionRestored', {})
    await new Promise((resolve) => setTimeout(resolve))
  }
  expect(services.requestsOf(UpdateRegistrationToken)).toHaveLength(2)
})

it('keeps the registration if the server does not respond, and renews it when the user returns', async () => {
  const getToken = vi.fn(async () => 'here').mockRejectedValueOnce(new Error('offline'))
  const { services, status, push } = openPush({ getToken })
  await push.setUpPushNotifications()
  expect(services.requestsOf(UpdateRegistrationToken)).toEqual([])
  status.appVisibilityChanged('background')
  status.appVisibilityChanged('foreground')
  await vi.waitFor(() => expect(services.requestsOf(UpdateRegistrationToken)).toEqual([{ newToken: 'here' }]))
})
