import { AppEventBus } from '../core/events'
import { Preferences } from '../core/storage/preferences'

export type Services = ReturnType<typeof makeServices>

/** Everything that lives as long as the app. Features name what they need of it. */
export function makeServices() {
  const events = new AppEventBus()
  const preferences = new Preferences(localStorage)
  return { events, preferences }
}
