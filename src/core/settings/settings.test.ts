import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { switchLanguage, getText } from '../../l10n'
import { AnalyticsService } from '../analytics/analytics'
import { ApiError } from '../api/api'
import { AppEventBus } from '../events'
import { memoryStorage, Preferences } from '../storage/preferences'
import { AppStatusBloc } from './app-status-bloc'
import { devConfigPreference, overridePreference, RemoteConfigService } from './remote-config'
import { SettingsBloc } from './settings-bloc'
import { pickLocalizedText } from './survey-banner'

const lost = new ApiError('Away', 'offline')

function openStatus() {
  const server = { isAway: false, block: null as object | null }
  const api = {
    onRequestEnded: (_failure?: ApiError, _askedAt?: number) => {},
    request: vi.fn(async () => {
      api.onRequestEnded(server.isAway ? lost : undefined)
      if (server.isAway) throw lost
      return { check_client_version: server.block }
    }),
  }
  const events = new AppEventBus()
  const restored = vi.fn()
  events.on('ConnectionRestored', restored)
  const config = { version: '1.0.0', buildNumber: 'abc' } as never
  const status = new AppStatusBloc({ api: api as never, config, events })
  return { server, api, status, restored }
}

describe('the connection', () => {
  beforeEach(() => {
    vi.useFakeTimers()
    vi.stubGlobal('addEventListener', () => {})
    vi.stubGlobal('removeEventListener', () => {})
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it('counts as lost at the second failure only, and is found again by itself', async () => {
    const { server, api, status, restored } = openStatus()
    status.watchConnectivity()
    await vi.advanceTimersByTimeAsync(0)
    server.isAway = true
    api.onRequestEnded(lost)
    expect(status.state.connection).toBe('success')
    await vi.advanceTimersByTimeAsync(500)
    expect(status.state.connection).toBe('error')
    server.isAway = false
    await vi.advanceTimersByTimeAsync(5_000)
    expect(status.state.connection).toBe('success')
    await vi.advanceTimersByTimeAsync(500)
    expect(restored).toHaveBeenCalledOnce()
  })

  it('has everything tried again after one lost request too, but ever more seldom where that never helps', async () => {
    const { api, restored } = openStatus()
    api.onRequestEnded(lost)
    await vi.advanceTimersByTimeAsync(1_000)
    expect(restored).toHaveBeenCalledOnce()

    // A photo takes a while until it is lost.
    for (const duration of [0, 10_000]) {
      restored.mockClear()
      restored.mockImplementation(() => {
        const askedAt = Date.now()
        setTimeout(() => api.onRequestEnded(lost, askedAt), duration)
      })
      api.onRequestEnded(lost)
      await vi.advanceTimersByTimeAsync(600_000)
      expect(restored.mock.calls.length).toBeLessThan(20)
      restored.mockImplementation(() => {})
      await vi.advanceTimersByTimeAsync(60_000)
    }
  })

  it('has it tried again once when another page is shown, and when the user returns', async () => {
    const { api, status, restored } = openStatus()
    status.pageShown()
    expect(restored).not.toHaveBeenCalled()
    api.onRequestEnded(new ApiError('Broken', 'refused'))
    await vi.advanceTimersByTimeAsync(60_000)
    expect(restored).not.toHaveBeenCalled()
    status.pageShown()
    status.pageShown()
    expect(restored).toHaveBeenCalledOnce()

    status.appVisibilityChanged('background')
    api.onRequestEnded(lost)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(restored).toHaveBeenCalledOnce()
    status.appVisibilityChanged('foreground')
    await vi.advanceTimersByTimeAsync(1_000)
    expect(restored).toHaveBeenCalledTimes(2)
  })

  it('is not watched in the background, but looked at on return', async () => {
    const { server, api, status } = openStatus()
    status.watchConnectivity()
    await vi.advanceTimersByTimeAsync(0)
    status.appVisibilityChanged('background')
    server.isAway = true
    api.request.mockClear()
    await vi.advanceTimersByTimeAsync(600_000)
    expect(api.request).not.toHaveBeenCalled()
    status.appVisibilityChanged('foreground')
    await vi.advanceTimersByTimeAsync(500)
    expect(status.state.connection).toBe('error')
  })

  it('leads on in the version of the server when that one does not know what this one asks', async () => {
    const reload = vi.fn()
    vi.stubGlobal('location', { reload })
    vi.stubGlobal('navigator', { userActivation: { hasBeenActive: true } })
    let isWriting = true
    vi.stubGlobal('document', {
      querySelector: (selector: string) => (selector.includes('focus') && isWriting ? {} : null),
    })
    vi.stubGlobal('fetch', async () => new Response('<script src="/assets/index-other.js">'))
    const { api } = openStatus()
    api.onRequestEnded(new ApiError('No', 'refused', 'NOT_FOUND'))
    await vi.advanceTimersByTimeAsync(100)
    expect(reload).not.toHaveBeenCalled()
    for (let i = 0; i < 3; i++) api.onRequestEnded(new ApiError('No', 'refused', 'UNKNOWN_OPERATION'))
    await vi.advanceTimersByTimeAsync(10_000)
    expect(reload, 'nobody loses what they write').not.toHaveBeenCalled()
    isWriting = false
    await vi.advanceTimersByTimeAsync(1000)
    expect(reload).toHaveBeenCalledOnce()
  })

  it('closes the gate for a version that the server no longer wants, and opens it again', async () => {
    const { server, api, status } = openStatus()
    server.block = { block_type: 'UPDATE', title: 'New!', message: null, image_url: null }
    await status.checkClientVersion()
    expect(status.state).toMatchObject({ blockInfo: { title: 'New!', isLiftedByUpdate: true } })
    expect(api.request).toHaveBeenCalledWith(
      expect.anything(),
      { clientVersion: '1.0.0', buildNumber: 0 },
      expect.anything(),
    )
    server.block = null
    await status.checkClientVersion()
    expect(status.state).toMatchObject({ blockInfo: null })
  })
})

it.each([
  // remote, own, own ones win → result
  ['enabled', 'disabled', false, 'enabled'],
  ['enabled', 'disabled', true, 'disabled'],
  ['enabled', '', true, 'enabled'],
  ['', 'enabled', false, 'enabled'],
  ['', '', false, 'disabled'],
])(
  'an experiment set to %j by the server and %j by a tester (who wins: %s) is %j',
  async (remote, own, wins, result) => {
    const preferences = new Preferences(memoryStorage())
    const values = { ftue_game_variation: remote, scan_config_variation: 'server' }
    const config = new RemoteConfigService({ request: async () => Response.json(values) }, preferences)
    await config.initRemoteConfig()
    if (own) preferences.set(overridePreference('ftue_game_variation'), own)
    preferences.set(devConfigPreference, wins)
    expect(config.readExperimentVariation('ftue_game_variation')).toBe(result)
    expect(config.isFirstGameEnabled).toBe(result === 'enabled')
    expect(config.scanConfigVariationOverride).toBe('')
  },
)

function openSettings(
  preferences = new Preferences(memoryStorage()),
  config: unknown = null,
  languages = ['pt-BR'],
) {
  const api = { request: async () => ({ json_config: config && JSON.stringify(config) }) }
  const analytics = new AnalyticsService({ track() {}, setUserProperties() {}, setUser() {} })
  const sounds = { isMuted: false }
  const settings = new SettingsBloc({ api: api as never, preferences, analytics, sounds }, languages)
  return { preferences, sounds, settings }
}

describe('the settings', () => {
  afterEach(() => switchLanguage('en'))

  it('keep the chosen language, whatever the device prefers', async () => {
    const { preferences, settings } = openSettings()
    expect(settings.state).toMatchObject({ locale: 'en', isFirstLaunch: true })
    await settings.changeLocale('de')
    const again = openSettings(preferences, null, ['ru-RU']).settings
    expect(again.state).toMatchObject({ locale: 'de', isFirstLaunch: false })
    await again.loadLocale()
    expect(getText()('Next')).toBe('Weiter')
  })

  it('are in the language that was chosen last, however long the one before takes to come', async () => {
    const { preferences, settings } = openSettings()
    await Promise.all([settings.changeLocale('ru'), settings.changeLocale('en')])
    expect(getText()('Next')).toBe('Next')
    expect(settings.state.locale).toBe('en')
    expect(openSettings(preferences, null, ['de-DE']).settings.state.locale).toBe('en')
  })

  it('turn to a new language also when the server comes back before its texts', async () => {
    const { settings } = openSettings()
    await Promise.all([settings.changeLocale('fr'), settings.loadLocale()])
    expect([settings.state.locale, getText()('Next')]).toEqual(['fr', 'Suivant'])
  })

  it('remember silence and the tooltips that were put away', () => {
    const { preferences, settings } = openSettings()
    settings.changeMuted(true)
    settings.dismissPuzzleTooltip('puzzleMap')
    const again = openSettings(preferences)
    expect(again.sounds.isMuted).toBe(true)
    expect(again.settings.state.puzzleTooltips).toEqual({ puzzleMap: false, puzzleItem: true })
  })

  it('show a survey until it was seen', async () => {
    const survey = { isActive: true, cacheKey: 'may', title: { localization: { de: 'Hallo', en: 'Hello' } } }
    const { preferences, settings } = openSettings(new Preferences(memoryStorage()), survey)
    await settings.loadSurveyBanner()
    expect(settings.state.surveyBannerSeen).toBe(false)
    const { title } = settings.state.surveyBanner!
    expect(['de', 'ru'].map((language) => pickLocalizedText(title, language))).toEqual(['Hallo', 'Hello'])
    settings.markSurveyBannerSeen()
    const again = openSettings(preferences, survey).settings
    await again.loadSurveyBanner()
    expect(again.state).toMatchObject({ surveyBannerSeen: true, surveyBanner: { cacheKey: 'may' } })
  })

  it.each([null, { cacheKey: 7 }, ['no'], { isActive: false }])(
    'have no dot for the survey %j',
    async (survey) => {
      const { settings } = openSettings(new Preferences(memoryStorage()), survey)
      await settings.loadSurveyBanner()
      expect(settings.state.surveyBannerSeen).toBe(true)
    },
  )
})
