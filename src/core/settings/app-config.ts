import { version } from '../../../package.json'
import { currentLanguage } from '../../l10n'
import { deviceTimeZone } from '../../platform/device'
import { choicePreference, flagPreference, textPreference, type Preferences } from '../storage/preferences'

/** Set by testers. A change takes effect at the next start. */
export const appEnvPreference = choicePreference('appEnvKey', ['production', 'development'], 'production')
export const sandboxPreference = flagPreference('isSandboxKey')

const timeZonePreference = textPreference('timeZoneKey')

export interface AppConfig {
  readonly version: string
  readonly buildNumber: string
  readonly clientBundle: string
  readonly environment: 'production' | 'development'
  readonly sandbox: boolean
  /** Where GraphQL, sign-in, pictures and web pages are; empty when the app comes from there too. */
  readonly server: string
  /** Such as "Europe/Berlin"; empty when the browser doesn't tell. */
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

/** For the next start: a browser takes as long to tell the time zone as to draw the first screen. */
export function saveTimeZone(preferences: Preferences): void {
  preferences.set(timeZonePreference, deviceTimeZone())
}

/** The address of a page for sharing: `webUrl(config, 'ideas', id)`. */
export function webUrl({ server }: Pick<AppConfig, 'server'>, ...segments: string[]): string {
  return new URL(`/${segments.map(encodeURIComponent).join('/')}`, server || location.origin).href
}

/** The address of a page of our site that the app shows itself: in its own language, not in the browser's. */
export function sitePageUrl(config: Pick<AppConfig, 'server'>, page: string): string {
  return `${webUrl(config, page)}?lang=${currentLanguage()}`
}
