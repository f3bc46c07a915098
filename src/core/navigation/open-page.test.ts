import { expect, it, vi } from 'vitest'
import { memoryStorage, Preferences } from '../storage/preferences'
import { AnalyticsService } from '../analytics/analytics'
import { SettingsBloc } from '../settings/settings-bloc'
import { OpenPage } from './open-page'
import { route } from './route'

it('does not close app-wide services together with a page', async () => {
  const settings = new SettingsBloc(
    {
      api: {} as never,
      preferences: new Preferences(memoryStorage()),
      analytics: new AnalyticsService({ track() {}, setUserProperties() {}, setUser() {} }),
      sounds: { isMuted: false },
    },
    ['en'],
  )
  const settingsRoute = route('/ideas_feed', {
    open: ({ settings }) => ({ settings }),
    page: ({ settings }: { settings: SettingsBloc }) => String(settings.state.isMuted),
  })
  const entry = { load: async () => settingsRoute }
  const page = new OpenPage({ id: '1', name: '/ideas_feed', args: {} }, entry, () => ({ settings }))
  await page.load()
  await vi.waitFor(() => expect(page.state.status).toBe('success'))
  page.closeWith(undefined)
  settings.changeMuted(true)
  expect(settings.state.isMuted).toBe(true)
})
