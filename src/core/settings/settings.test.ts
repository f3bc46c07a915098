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

const networkError = new ApiError('Unreachable', 'offline')

function openStatus() {
  const server = { isUnreachable: false, block: null as object | null }
  const api = {
    onRequestEnded: (_error?: ApiError, _sentAt?: number) => {},
    request: vi.fn(async () => {
      api.onRequestEnded(server.isUnreachable ? networkError : undefined)
      if (server.isUnreachable) throw networkError
      return { check_client_version: server.block }
    }),
  }
  const events = new AppEventBus()
  const onRestored = vi.fn()
  events.on('ConnectionRestored', onRestored)
  const config = { version: '1.0.0', buildNumber: 'abc' } as never
  const status = new AppStatusBloc({ api: api as never, config, events })
  return { server, api, status, onRestored }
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

  it('is lost only after a second failure, and is restored automatically', async () => {
    const { server, api, status, onRestored } = openStatus()
    status.watchConnectivity()
    await vi.advanceTimersByTimeAsync(0)
    server.isUnreachable = true
    api.onRequestEnded(networkError)
    expect(status.state.connection).toBe('success')
    await vi.advanceTimersByTimeAsync(500)
    expect(status.state.connection).toBe('error')
    server.isUnreachable = false
    await vi.advanceTimersByTimeAsync(5_000)
    expect(status.state.connection).toBe('success')
    await vi.advanceTimersByTimeAsync(500)
    expect(onRestored).toHaveBeenCalledOnce()
  })

  it('triggers retries after a single lost request too, but less often if they keep failing', async () => {
    const { api, onRestored } = openStatus()
    api.onRequestEnded(networkError)
    await vi.advanceTimersByTimeAsync(1_000)
    expect(onRestored).toHaveBeenCalledOnce()

    // An upload may take a while until it fails.
    for (const duration of [0, 10_000]) {
      onRestored.mockClear()
      onRestored.mockImplementation(() => {
        const sentAt = Date.now()
        setTimeout(() => api.onRequestEnded(networkError, sentAt), duration)
      })
      api.onRequestEnded(networkError)
      await vi.advanceTimersByTimeAsync(600_000)
      expect(onRestored.mock.calls.length).toBeLessThan(20)
      onRestored.mockImplementation(() => {})
      await vi.advanceTimersByTimeAsync(60_000)
    }
  })

  it('triggers a retry when another page is shown, and when the user returns to the app', async () => {
    const { api, status, onRestored } = openStatus()
    status.pageShown()
    expect(onRestored).not.toHaveBeenCalled()
    api.onRequestEnded(new ApiError('Broken', 'refused'))
    await vi.advanceTimersByTimeAsync(60_000)
    expect(onRestored).not.toHaveBeenCalled()
    status.pageShown()
    status.pageShown()
    expect(onRestored).toHaveBeenCalledOnce()

    status.appVisibilityChanged('background')
    api.onRequestEnded(networkError)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(onRestored).toHaveBeenCalledOnce()
    status.appVisibilityChanged('foreground')
    await vi.advanceTimersByTimeAsync(1_000)
    expect(onRestored).toHaveBeenCalledTimes(2)
  })

  it('is not checked in the background, but when the user returns to the app', async () => {
    const { server, api, status } = openStatus()
    status.watchConnectivity()
    await vi.advanceTimersByTimeAsync(0)
    status.appVisibilityChanged('background')
    server.isUnreachable = true
    api.request.mockClear()
    await vi.advanceTimersByTimeAsync(600_000)
    expect(api.request).not.toHaveBeenCalled()
    status.appVisibilityChanged('foreground')
    await vi.advanceTimersByTimeAsync(500)
    expect(status.state.connection).toBe('error')
  })

  it('reloads the app in the version of the server if the server does not know an operation', async () => {
    const reload = vi.fn()
    vi.stubGlobal('location', { reload })
    vi.stubGlobal('navigator', { userActivation: { hasBeenActive: true } })
    let isTyping = true
    vi.stubGlobal('document', {
      querySelector: (selector: string) => (selector.includes('focus') && isTyping ? {} : null),
    })
    vi.stubGlobal('fetch', async () => new Response('<script src="/assets/index-other.js">'))
    const { api } = openStatus()
    api.onRequestEnded(new ApiError('No', 'refused', 'NOT_FOUND'))
    await vi.advanceTimersByTimeAsync(100)
    expect(reload).not.toHaveBeenCalled()
    for (let i = 0; i < 3; i++) api.onRequestEnded(new ApiError('No', 'refused', 'UNKNOWN_OPERATION'))
    await vi.advanceTimersByTimeAsync(10_000)
    expect(reload, 'not while the user is typing').not.toHaveBeenCalled()
    isTyping = false
    await vi.advanceTimersByTimeAsync(1000)
    expect(reload).toHaveBeenCalledOnce()
  })

  it('blocks the app while the server does not support its version', async () => {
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
  // server's value, tester's value, whether the tester's takes precedence → result
  ['enabled', 'disabled', false, 'enabled'],
  ['enabled', 'disabled', true, 'disabled'],
  ['enabled', '', true, 'enabled'],
  ['', 'enabled', false, 'enabled'],
  ['', '', false, 'disabled'],
])(
  'an experiment set to %j by the server and %j by a tester (whose value wins: %s) is %j',
  async (serverValue, testerValue, isTesterFirst, result) => {
    const preferences = new Preferences(memoryStorage())
    const values = { ftue_game_variation: serverValue, scan_config_variation: 'server' }
    const config = new RemoteConfigService({ request: async () => Response.json(values) }, preferences)
    await config.initRemoteConfig()
    if (testerValue) preferences.set(overridePreference('ftue_game_variation'), testerValue)
    preferences.set(devConfigPreference, isTesterFirst)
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

  it('use the language that was chosen last, even if an earlier one loads longer', async () => {
    const { preferences, settings } = openSettings()
    await Promise.all([settings.changeLocale('ru'), settings.changeLocale('en')])
    expect(getText()('Next')).toBe('Next')
    expect(settings.state.locale).toBe('en')
    expect(openSettings(preferences, null, ['de-DE']).settings.state.locale).toBe('en')
  })

  it('use a new language even if the connection is restored before its texts have loaded', async () => {
    const { settings } = openSettings()
    await Promise.all([settings.changeLocale('fr'), settings.loadLocale()])
    expect([settings.state.locale, getText()('Next')]).toEqual(['fr', 'Suivant'])
  })

  it('remember muted sounds and dismissed tooltips', () => {
    const { preferences, settings } = openSettings()
    settings.changeMuted(true)
    settings.dismissPuzzleTooltip('puzzleMap')
    const again = openSettings(preferences)
    expect(again.sounds.isMuted).toBe(true)
    expect(again.settings.state.puzzleTooltips).toEqual({ puzzleMap: false, puzzleItem: true })
  })

  it('mark a survey until the user has seen it', async () => {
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
    'mark no survey if the server sends %j',
    async (survey) => {
      const { settings } = openSettings(new Preferences(memoryStorage()), survey)
      await settings.loadSurveyBanner()
      expect(settings.state.surveyBannerSeen).toBe(true)
    },
  )
})
