import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { testServices } from '../testing'
import { UpdateRegistrationToken } from './operations.generated'
import { PushNotificationBloc } from './push-bloc'

beforeEach(() => {
  vi.stubGlobal('navigator', {})
  vi.stubGlobal('Notification', { permission: 'granted', requestPermission: async () => 'granted' })
})
afterEach(() => vi.unstubAllGlobals())

it('keeps nobody waiting for the server who has allowed notifications, and heeds who switches them off', async () => {
  const services = testServices({ notificationsOffKey: 'true' })
  services.answer(UpdateRegistrationToken, () => ({}))
  let giveToken = (_token: string) => {}
  const push = new PushNotificationBloc({
    ...services,
    push: {
      getToken: () => new Promise((resolve) => (giveToken = resolve)),
      giveUp: async () => 'nowhere',
      listen: () => () => {},
    },
    openLinks: () => {},
  })
  expect(push.state.isOn).toBe(false)
  await push.requestPushPermission()
  expect(push.state.isOn).toBe(true)

  await push.switchOff()
  giveToken('here')
  await new Promise((resolve) => setTimeout(resolve))
  expect(push.state.isOn).toBe(false)
  expect(services.asked(UpdateRegistrationToken)).toEqual([{ newToken: 'nowhere' }])
})
