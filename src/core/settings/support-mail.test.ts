import { expect, it, vi } from 'vitest'
import { openOutside } from '../../platform/open-outside'
import { memoryStorage, Preferences } from '../storage/preferences'
import { RemoteConfigService } from './remote-config'
import { openSupportMail, type SupportServices } from './support-mail'

vi.mock('../../platform/open-outside')
vi.mock('../../platform/device', () => ({ describeDevice: async () => ({ system: 'Phone', model: '' }) }))

it.each([
  [{ contact: 'mailto:ann@example.org' }, /^mailto:Stavlin%20Team%20%3Cann%40example\.org%3E\?subject=Hello/],
  [{ contact: 'https://example.org/help' }, /^https:\/\/example\.org\/help$/],
  // Without a contact, the user has to enter the address.
  [{}, /^mailto:\?subject=Hello/],
])('opens the contact of the operator: %j', async (values, expected) => {
  const remoteConfig = new RemoteConfigService(
    { request: async () => Response.json(values) },
    new Preferences(memoryStorage()),
  )
  await remoteConfig.initRemoteConfig()
  expect(remoteConfig.values).toEqual({})
  await openSupportMail({
    remoteConfig,
    auth: { state: { userId: '1' } },
    config: { version: '1.0.0', buildNumber: 1 },
    settings: { state: { locale: 'en' } },
  } as unknown as SupportServices)
  expect(openOutside).toHaveBeenLastCalledWith(expect.stringMatching(expected))
})
