import * as v from 'valibot'
import type { AuthenticatedRestClient } from '../api/rest'
import { flagPreference, type Preference, type Preferences, textPreference } from '../storage/preferences'

/** Decisions that are tried out, each with the values that testers are offered. */
export const experiments = {
  pom_media_feed_name_variation: ['pom_mediafeed_ordered'],
  ftue_game_variation: ['enabled', 'disabled'],
  scan_config_variation: ['server', 'cls_260504_effnet128_and_det_yolov5_v4_add_pom_colors_wd_rebr'],
} as const

export type Experiment = keyof typeof experiments

/** A tester's own choices win over the server's. Without this they only stand in for missing ones. */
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

export class RemoteConfigService {
  constructor(
    private readonly rest: Pick<AuthenticatedRestClient, 'request'>,
    private readonly preferences: Preferences,
  ) {}

  /** The values of the last successful start hold until this is done, and when it fails. */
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

  /** Where whoever runs the server is reached, "mailto:…" or "https://…"; empty when they don't say. */
  get contactUrl(): string {
    return this.preferences.get(cachedValuesPreference)['contact'] ?? ''
  }

  /** Where the users of this server talk to each other; empty when there is no such place. */
  get chatUrl(): string {
    return this.preferences.get(cachedValuesPreference)['chat'] ?? ''
  }

  /** Empty when nobody has decided; what can only be on or off is off then. */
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

  /** The recognition model to ask for; empty leaves the choice to the server. */
  get scanConfigVariationOverride(): string {
    const model = this.readExperimentVariation('scan_config_variation')
    return model === 'server' ? '' : model
  }
}
