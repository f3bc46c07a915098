import { expect, it, vi } from 'vitest'
import { AppEventBus } from '../../core/events'
import type { Tab } from '../../core/navigation/navigator'
import { StateHolder } from '../../core/state-holder'
import { Preferences } from '../../core/storage/preferences'
import { UserPartsDataBloc } from '../parts-source'
import { WorkshopBloc } from './workshop-bloc'

class Tabs extends StateHolder<{ readonly tab: Tab }> {
  select(tab: Tab): void {
    this.emit({ tab })
  }
}

it('tells what it shows whenever the user comes to it, and leads from a scan to its ideas', async () => {
  const analytics = { logAnalyticsEvent: vi.fn() }
  const parts = { current_scan: { brick_count: 40 }, user_sets: { total_brick_count: 90 } }
  const userParts = new UserPartsDataBloc({
    api: { request: async () => ({ user_parts_data: parts }) as never },
    events: new AppEventBus(),
    preferences: new Preferences({ getItem: () => '"collection"', setItem() {}, removeItem() {} }),
    analytics: analytics as never,
  })
  const navigator = new Tabs({ tab: 'ideas' })
  const workshop = new WorkshopBloc({ analytics, navigator, userParts })
  await userParts.load()
  expect(analytics.logAnalyticsEvent).not.toHaveBeenCalled()

  // There is no page for sets yet.
  userParts.workshopModeChanged('collection')
  navigator.select('workshop')
  expect(workshop.state.way).toBe('single')
  expect(analytics.logAnalyticsEvent.mock.calls).toEqual([
    ['quick_play_workshop_shown', { state: 'with_scan', parts_count: 40 }],
  ])

  expect(userParts.state.selectedSource).toBe('collection')
  workshop.ideasTapped()
  expect(userParts.state.selectedSource).toBe('single')
})
