import { version } from '../../../package.json'
import { currentLanguage } from '../../l10n'
import { deviceTimeZone } from '../../platform/device'
import { choicePreference, flagPreference, textPreference, type Preferences } from '../storage/preferences'

/** Chosen by testers. A change takes effect at the next start. */
export const appEnvPreference = choicePreference('appEnvKey', ['production', 'development'], 'production')
export const sandboxPreference = flagPreference('isSandboxKey')

const timeZonePreference = textPreference('timeZoneKey')

export interface AppConfig {
  readonly version: string
  readonly buildNumber: string
  readonly clientBundle: string
  readonly environment: 'production' | 'development'
  readonly sandbox: boolean
  /** URL of the server; empty if the app was loaded from there. */
  readonly server: string
  /** Such as "Europe/Berlin"; empty if the browser doesn't provide it. */
  readonly timeZone: string
}

export function readAppConfig(preferences: Preferences): AppConfig {
  const { VITE_SERVER = '', VITE_TEST_SERVER = '', VITE_BUILD_NUMBER = '0' } = import.meta.env
  const environment = preferences.get(appEnvPreference)
  return {
    version,
    buildNumber: VITE_BUILD_NUMBER,
    clientBundle: `${version} + ${VITE_BUILD_NUMBER}`,
    environment,
    sandbox: preferences.get(sandboxPreference),
    server: environment === 'production' ? VITE_SERVER : VITE_TEST_SERVER,
    timeZone: preferences.get(timeZonePreference) || deviceTimeZone(),
  }
}

/** Stores the time zone for the next start, because browsers take long to determine it. */
export function saveTimeZone(preferences: Preferences): void {
  preferences.set(timeZonePreference, deviceTimeZone())
}

/** Returns the URL under which others can open a page: `webUrl(config, 'ideas', id)`. */
export function webUrl({ server }: Pick<AppConfig, 'server'>, ...segments: string[]): string {
  const { href } = new URL(`/${segments.map(encodeURIComponent).join('/')}`, server || location.origin)
  // Messengers leave a dot out of a link if it is the last character, as in some usernames.
  return href.replace(/\.$/, '%2E')
}

/** Returns the URL of a page of our website, in the language of the app instead of the browser's. */
export function sitePageUrl(config: Pick<AppConfig, 'server'>, page: string): string {
  return `${webUrl(config, page)}?lang=${currentLanguage()}`
}
