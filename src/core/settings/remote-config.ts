import * as v from 'valibot'
import type { AuthenticatedRestClient } from '../api/rest'
import { flagPreference, type Preference, type Preferences, textPreference } from '../storage/preferences'

/** Experiments, each with the values that testers can choose from. */
export const experiments = {
  pom_media_feed_name_variation: ['pom_mediafeed_ordered'],
  ftue_game_variation: ['enabled', 'disabled'],
  scan_config_variation: ['server', 'cls_260504_effnet128_and_det_yolov5_v4_add_pom_colors_wd_rebr'],
} as const

export type Experiment = keyof typeof experiments

/**
 * Whether the values that a tester has chosen for experiments take precedence over the server's. Otherwise,
 * they only apply where the server has none.
 */
export const devConfigPreference = flagPreference('devConfigEnabledKey')

export function overridePreference(experiment: Experiment): Preference<string> {
  return textPreference(experiment)
}

const valuesSchema = v.record(v.string(), v.string())

const cachedValuesPreference: Preference<Record<string, string>> = {
  key: 'remoteConfigCache',
  fallback: {},
  accepts: (stored) => v.is(valuesSchema, stored),
}

/** Values that the operator sets on the server: experiments, and how users can get in touch. */
export class RemoteConfigService {
  constructor(
    private readonly rest: Pick<AuthenticatedRestClient, 'request'>,
    private readonly preferences: Preferences,
  ) {}

  /**
   * Loads the values from the server. Until they have arrived, and after an error, the values of the last
   * start are used.
   */
  async initRemoteConfig(): Promise<void> {
    try {
      const response = await this.rest.request('/remote-config')
      this.preferences.set(cachedValuesPreference, v.parse(valuesSchema, await response.json()))
    } catch (error) {
      console.warn('The remote configuration could not be loaded:', error)
    }
  }

  get values(): Readonly<Record<string, string>> {
    const { contact: _contact, chat: _chat, ...values } = this.preferences.get(cachedValuesPreference)
    return values
  }

  /** How to contact the operator of the server, "mailto:…" or "https://…"; empty if there is no contact. */
  get contactUrl(): string {
    return this.preferences.get(cachedValuesPreference)['contact'] ?? ''
  }

  /** URL of a chat for the users of this server; empty if there is none. */
  get chatUrl(): string {
    return this.preferences.get(cachedValuesPreference)['chat'] ?? ''
  }

  /**
   * Returns the value of an experiment. If none is set, returns "disabled" for `ftue_game_variation` and an
   * empty string for all others.
   */
  readExperimentVariation(experiment: Experiment): string {
    const serverValue = this.values[experiment]
    const testerValue = this.preferences.get(overridePreference(experiment))
    const isTesterFirst = this.preferences.get(devConfigPreference)
    const value = (isTesterFirst ? testerValue || serverValue : serverValue || testerValue) ?? ''
    if (experiment !== 'ftue_game_variation') return value
    return value === 'enabled' ? 'enabled' : 'disabled'
  }

  get isFirstGameEnabled(): boolean {
    return this.readExperimentVariation('ftue_game_variation') === 'enabled'
  }

  /** Name of the recognition model to use; empty if the server should choose. */
  get scanConfigVariationOverride(): string {
    const model = this.readExperimentVariation('scan_config_variation')
    return model === 'server' ? '' : model
  }
}
