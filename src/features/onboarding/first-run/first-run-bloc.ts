import type { ScanMode } from '../../../core/models/scan-mode'
import type { PickServices } from '../../../core/services'
import { endFirstRun } from '../../../core/settings/settings-bloc'
import { StateHolder } from '../../../core/state-holder'
import type { Preference } from '../../../core/storage/preferences'
import { getText } from '../../../l10n'
import { SavePollResult } from '../operations.generated'
import { type GenreName, genres } from './genres'

/**
 * Step 1 shows a video. Step 2 asks what the user likes to build, or which scan mode they prefer. Step 3 lets
 * them scan their own bricks or try the demo.
 */
type FirstRunStep = 1 | 2 | 3

interface FirstRunState {
  readonly step: FirstRunStep
  /** Whether the second step asks for the scan mode. Otherwise it asks what the user likes to build. */
  readonly asksForMode: boolean
  /** What the user likes to build, in the order of choosing. */
  readonly genres: readonly GenreName[]
  /** Whether the last step is finished. The page then slides out. */
  readonly isDone: boolean
}

const maxGenres = 8

/** If the app is closed during the first run, the next start continues with the saved step and genres. */
const stepPreference: Preference<FirstRunStep> = {
  key: 'firstRunStepKey',
  fallback: 1,
  accepts: (stored): stored is FirstRunStep => stored === 1 || stored === 2 || stored === 3,
}
const genresPreference: Preference<readonly GenreName[]> = {
  key: 'firstRunGenresKey',
  fallback: [],
  accepts: (stored): stored is GenreName[] =>
    Array.isArray(stored) && stored.every((name) => Object.hasOwn(genres, name)),
}

type Services = PickServices<'api' | 'analytics' | 'preferences' | 'remoteConfig' | 'settings' | 'userParts'>

/** State of the first run, which introduces new users to the app in three steps. */
export class FirstRunBloc extends StateHolder<FirstRunState> {
  constructor(private readonly services: Services) {
    super({
      step: services.preferences.get(stepPreference),
      asksForMode: services.remoteConfig.isFirstGameEnabled,
      genres: services.preferences.get(genresPreference),
      isDone: false,
    })
    this.#log('onboarding_shown')
    this.#logStep()
  }

  nextTapped(): void {
    this.#goTo((this.state.step + 1) as FirstRunStep)
  }

  backTapped(): void {
    this.#goTo((this.state.step - 1) as FirstRunStep)
  }

  genreToggled(genre: GenreName): void {
    const chosen = this.state.genres
    const genres = chosen.includes(genre) ? chosen.filter((other) => other !== genre) : [...chosen, genre]
    if (genres.length > maxGenres) return
    this.services.preferences.set(genresPreference, genres)
    this.emit({ genres })
  }

  genresChosen(): void {
    const { genres } = this.state
    this.#log('onboarding_categories_next_tapped', { chosen: genres.join(',') || 'none' })
    this.nextTapped()
  }

  /**
   * If the user has chosen sets or pockets, the first run ends without the third step, and the workshop opens
   * with that mode.
   */
  modeChosen(mode: ScanMode): void {
    const chosen = { single: 'quick_scan', collection: 'add_sets', multiscan: 'pockets' }[mode]
    this.#log('onboarding_categories_next_tapped', { chosen })
    if (mode === 'single') return this.nextTapped()
    this.services.userParts.workshopModeChanged(mode)
    this.#finish()
  }

  bricksChosen(bricks: 'own' | 'demo'): void {
    this.#log(bricks === 'own' ? 'onboarding_lets_scan_tapped' : 'onboarding_try_demo_tapped')
    this.#finish()
  }

  /** Called when the page has slid out. Notifies the rest of the app that the first run is over. */
  pageClosed(): void {
    this.services.settings.reloadOnboardingFlags()
  }

  #goTo(step: FirstRunStep): void {
    this.services.preferences.set(stepPreference, step)
    // `isFirstGameEnabled` comes from the server. It is read again here, because it may have arrived only
    // during the first step.
    this.emit(step === 2 ? { step, asksForMode: this.services.remoteConfig.isFirstGameEnabled } : { step })
    this.#logStep()
  }

  /**
   * Saves that the first run is finished, so that it never starts again, even if sending the answers fails.
   */
  #finish(): void {
    const { preferences, api } = this.services
    endFirstRun(preferences)
    const t = getText()
    const titles = this.state.genres.map((name) => t(genres[name].title))
    const poll_result = JSON.stringify({
      first_answer: null,
      second_answer: null,
      selected_categories: titles.length > 0 ? titles : ['none'],
    })
    api
      .request(SavePollResult, { poll_result, source: 'FTUE_V1' })
      .catch((error: unknown) => console.warn('The answers could not be saved:', error))
    this.emit({ isDone: true })
  }

  #logStep(): void {
    if (this.state.step === 2)
      this.#log(this.state.asksForMode ? 'onboarding_fork_screen_shown' : 'onboarding_categories_shown')
    if (this.state.step === 3) this.#log('onboarding_parts_on_hand_shown')
  }

  #log(event: string, properties: Record<string, string> = {}): void {
    this.services.analytics.logAnalyticsEvent(event, { source: 'onboarding', ...properties })
  }
}
