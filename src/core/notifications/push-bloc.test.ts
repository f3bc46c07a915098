import { afterEach, expect, it, vi } from 'vitest'
import { testServices } from '../testing'
import { PushNotificationBloc } from './push-bloc'

afterEach(() => vi.unstubAllGlobals())

it('keeps nobody waiting for the server who has allowed notifications', async () => {
  vi.stubGlobal('navigator', {})
  vi.stubGlobal('Notification', { permission: 'granted', requestPermission: async () => 'granted' })
  const never = () => new Promise<never>(() => {})
  const push = new PushNotificationBloc({
    ...testServices({ notificationsOffKey: 'true' }),
    push: { getToken: never, giveUp: never, listen: () => () => {} },
    openLinks: () => {},
  })
  expect(push.state.isOn).toBe(false)
  await push.requestPushPermission()
  expect(push.state.isOn).toBe(true)
})
