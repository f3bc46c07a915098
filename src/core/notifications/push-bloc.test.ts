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
    push: {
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

it('keeps nobody waiting for the server who has allowed notifications, and heeds who switches them off', async () => {
  let giveToken = (_token: string) => {}
  const getToken = () => new Promise<string>((resolve) => (giveToken = resolve))
  const { services, push } = openPush({ getToken }, { notificationsOffKey: 'true' })
  expect(push.state.isEnabled).toBe(false)
  await push.requestPushPermission()
  expect(push.state.isEnabled).toBe(true)

  await push.disable()
  giveToken('here')
  await new Promise((resolve) => setTimeout(resolve))
  expect(push.state.isEnabled).toBe(false)
  expect(services.requestsOf(UpdateRegistrationToken)).toEqual([{ newToken: 'nowhere' }])
})

it.each([
  {
    device: 'that the server reaches through a push service',
    hasSubscription: true,
    isTold: true,
    hidden: 0,
  },
  { device: 'without a push service', hasSubscription: false, isTold: true, hidden: 1 },
  { device: 'of which the server has not heard', hasSubscription: true, isTold: false, hidden: 1 },
])('has $hidden lines open while hidden on a device $device', async ({ hasSubscription, isTold, hidden }) => {
  let lines = 0
  const listen = () => {
    lines++
    return () => void lines--
  }
  const { services, status, push } = openPush({ hasSubscription, listen })
  if (!isTold) services.mockOperation(UpdateRegistrationToken, failOffline)
  await push.setUpPushNotifications()
  expect(lines).toBe(1)
  status.appVisibilityChanged('background')
  expect(lines).toBe(hidden)
  const missed = vi.fn()
  services.events.on('NotificationsChanged', missed)
  status.appVisibilityChanged('foreground')
  expect(lines).toBe(1)
  expect(missed).toHaveBeenCalledTimes(1 - hidden)

  // It may be put away before all is set up.
  const isSetUp = push.setUpPushNotifications()
  status.appVisibilityChanged('background')
  await isSetUp
  expect(lines).toBe(hidden)
  await push.disable()
  status.appVisibilityChanged('foreground')
  expect(lines).toBe(0)
})

it('tells a server that was away how to reach the device as soon as it is back', async () => {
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
