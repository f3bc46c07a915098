import * as v from 'valibot'
import { type LanguageCode, resolveLocale, switchLanguage, supportedLanguageCodes } from '../../l10n'
import { updateAfterChunkError } from '../../platform/app-update'
import { getJsonConfig } from '../api/json-config'
import type { LoadStatus } from '../models/load-status'
import type { PickServices } from '../services'
import { StateHolder } from '../state-holder'
import { choicePreference, flagPreference, type Preference, type Preferences } from '../storage/preferences'
import { type SurveyBanner, surveyBannerSchema } from './survey-banner'

const localePreference = choicePreference('userLocaleKey', supportedLanguageCodes, 'en')
const mutedPreference = flagPreference('soundMutedKey')
export const launchedPreference = flagPreference('appFirstLaunchKey')
export const onboardingFinishedPreference = flagPreference('onboardingLastScreenCache')
const onboardingSkippedPreference = flagPreference('onboardingSkippedCache')

const tooltipsSchema = v.object({ puzzleMap: v.boolean(), puzzleItem: v.boolean() })
type PuzzleTooltip = keyof v.InferOutput<typeof tooltipsSchema>

/** Whether each tooltip still has to be shown. */
const tooltipsPreference: Preference<Readonly<Record<PuzzleTooltip, boolean>>> = {
  key: 'builderTooltipCacheKey',
  fallback: { puzzleMap: true, puzzleItem: true },
  accepts: (stored): stored is Record<PuzzleTooltip, boolean> => v.is(tooltipsSchema, stored),
}

export interface SettingsState {
  readonly locale: LanguageCode
  /** Status of the last change of language. */
  readonly localeStatus: LoadStatus
  /** Turns off sounds, but not vibration. */
  readonly isMuted: boolean
  readonly isFirstLaunch: boolean
  readonly onboardingFinished: boolean
  readonly onboardingSkipped: boolean
  readonly puzzleTooltips: Readonly<Record<PuzzleTooltip, boolean>>
  /** Whether testers see a floating menu for changing the language. */
  readonly showLanguageMenu: boolean
  readonly surveyBanner: SurveyBanner | null
  /** While false, dots on the profile tab and the settings button point to the survey. */
  readonly surveyBannerSeen: boolean
}

interface SettingsServices extends PickServices<'api' | 'preferences' | 'analytics'> {
  readonly sounds: { isMuted: boolean }
}

/** The user's settings, and a few flags that several screens share. */
export class SettingsBloc extends StateHolder<SettingsState> {
  readonly #services: SettingsServices
  readonly #preferences: Preferences
  readonly #latestLocale = this.createLatestGuard()

  constructor(services: SettingsServices, preferredLanguages: readonly string[] = navigator.languages) {
    const { preferences } = services
    super({
      locale: preferences.has(localePreference)
        ? preferences.get(localePreference)
        : resolveLocale(preferredLanguages),
      localeStatus: 'initial',
      isMuted: preferences.get(mutedPreference),
      isFirstLaunch: !preferences.get(launchedPreference),
      onboardingFinished: preferences.get(onboardingFinishedPreference),
      onboardingSkipped: preferences.get(onboardingSkippedPreference),
      puzzleTooltips: preferences.get(tooltipsPreference),
      showLanguageMenu: false,
      surveyBanner: null,
      surveyBannerSeen: true,
    })
    this.#services = services
    this.#preferences = preferences
    preferences.set(launchedPreference, true)
    this.applySound()
  }

  /**
   * Loads the texts in the user's language before the app is first rendered. If this fails, the app is in
   * English until this is called again.
   */
  async loadLocale(): Promise<void> {
    // `changeLocale` is already loading another language.
    if (this.state.localeStatus === 'loading') return
    await switchLanguage(this.state.locale).catch(() => {})
  }

  async changeLocale(locale: LanguageCode): Promise<void> {
    const isLatest = this.#latestLocale()
    this.emit({ localeStatus: 'loading' })
    try {
      await switchLanguage(locale)
      if (!isLatest()) return
      this.#preferences.set(localePreference, locale)
      this.emit({ locale, localeStatus: 'success' })
    } catch {
      if (!isLatest()) return
      const saveLocale = () => this.#preferences.set(localePreference, locale)
      if (!(await updateAfterChunkError(saveLocale)) && isLatest()) this.emit({ localeStatus: 'error' })
    }
  }

  changeMuted(isMuted: boolean): void {
    this.#preferences.set(mutedPreference, isMuted)
    this.emit({ isMuted })
    this.applySound()
  }

  toggleLanguageMenu(): void {
    this.emit({ showLanguageMenu: !this.state.showLanguageMenu })
  }

  reloadOnboardingFlags(): void {
    this.emit({
      onboardingFinished: this.#preferences.get(onboardingFinishedPreference),
      onboardingSkipped: this.#preferences.get(onboardingSkippedPreference),
    })
  }

  dismissPuzzleTooltip(tooltip: PuzzleTooltip): void {
    const puzzleTooltips = { ...this.state.puzzleTooltips, [tooltip]: false }
    this.#preferences.set(tooltipsPreference, puzzleTooltips)
    this.emit({ puzzleTooltips })
  }

  /** Loads the current survey, if there is one. Errors are ignored. */
  async loadSurveyBanner(): Promise<void> {
    const surveyBanner = await getJsonConfig(
      this.#services.api,
      'pom_survey_banner',
      surveyBannerSchema,
    ).catch(() => null)
    if (!surveyBanner) return
    const { isActive, cacheKey } = surveyBanner
    this.emit({
      surveyBanner,
      surveyBannerSeen: !isActive || this.#preferences.get(surveySeenPreference(cacheKey)),
    })
  }

  markSurveyBannerSeen(): void {
    const { surveyBanner, surveyBannerSeen } = this.state
    if (surveyBannerSeen || !surveyBanner?.cacheKey) return
    this.#preferences.set(surveySeenPreference(surveyBanner.cacheKey), true)
    this.emit({ surveyBannerSeen: true })
  }

  applySound(): void {
    const { sounds, analytics } = this.#services
    const { isMuted } = this.state
    sounds.isMuted = isMuted
    analytics.setAnalyticsUserProperty('sound_mode', isMuted ? 'haptics_only' : 'sounds_haptics')
  }
}

/** Marks the introduction as finished, so that the app doesn't show it again. */
export function endFirstRun(preferences: Preferences): void {
  for (const preference of [launchedPreference, onboardingFinishedPreference, onboardingSkippedPreference])
    preferences.set(preference, true)
}

function surveySeenPreference(cacheKey: string): Preference<boolean> {
  return flagPreference(`survey_banner_shown_${cacheKey}`)
}
