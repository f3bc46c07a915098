import { AnalyticsService } from './analytics/analytics'
import { type Api, ApiError, type RequestOptions } from './api/api'
import type { Operation } from './api/operation'
import { AppEventBus } from './events'
import { readAppConfig } from './settings/app-config'
import { memoryStorage, Preferences } from './storage/preferences'
import { SoundFeedbackService } from '../platform/sound-feedback'

/** A response reduced to the fields that a test needs. Fields missing in the schema are type errors. */
export type DeepPartial<Value> = Value extends readonly (infer Item)[]
  ? readonly DeepPartial<Item>[]
  : Value extends object
    ? { readonly [Key in keyof Value]?: DeepPartial<Value[Key]> }
    : Value

export const failOffline = () => Promise.reject(new ApiError('Offline', 'offline'))

class SilentSounds extends SoundFeedbackService {
  override playHapticFeedback(): void {}
  override playSoundEffect(): void {}
}

/**
 * Services for tests of state holders. This defines a response of the fake server:
 *
 *     services.mockOperation(GetThing, () => ({ thing: { name: 'brick' } }))
 */
export function testServices(stored: Readonly<Record<string, string>> = {}) {
  const handlers = new Map<string, (variables: never, options?: never) => unknown>()
  const requests: { readonly name: string; readonly variables: unknown }[] = []
  const tracked: [string, object][] = []
  const storedPreferences = new Map(Object.entries(stored))
  const preferences = new Preferences(memoryStorage(storedPreferences))
  const api: Api = {
    async request({ name }, variables, options) {
      const handler = handlers.get(name)
      if (!handler) throw new Error(`The test has no mock for the operation ${name}`)
      requests.push({ name, variables })
      return (await handler(variables as never, options as never)) as never
    },
  }
  return {
    api,
    events: new AppEventBus(),
    preferences,
    config: { ...readAppConfig(preferences), server: 'https://our.site' },
    sounds: new SilentSounds(),
    analytics: new AnalyticsService({
      track: (name, properties) => void tracked.push([name, properties]),
      setUserProperties() {},
      setUser() {},
    }),
    storedPreferences,
    tracked,
    mockOperation<Data, Variables>(
      { name }: Operation<Data, Variables>,
      handler: (
        variables: Variables,
        options?: RequestOptions<Data>,
      ) => DeepPartial<Data> | Promise<DeepPartial<Data>>,
    ): void {
      handlers.set(name, handler)
    },
    /** Returns the variables of each request for this operation. */
    requestsOf: <Data, Variables>({ name }: Operation<Data, Variables>) =>
      requests.filter((request) => request.name === name).map(({ variables }) => variables as Variables),
  }
}
