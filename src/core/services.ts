import type { SoundFeedbackService } from '../platform/sound-feedback'
import type { AnalyticsService } from './analytics/analytics'
import type { Api } from './api/api'
import type { AuthenticatedRestClient } from './api/rest'
import type { AppEventBus } from './events'
import type { PageNavigator } from './navigation/page-navigator'
import type { PushNotificationBloc } from './notifications/push-bloc'
import type { AuthBloc } from './session/auth-bloc'
import type { AppConfig } from './settings/app-config'
import type { AppStatusBloc } from './settings/app-status-bloc'
import type { RemoteConfigService } from './settings/remote-config'
import type { SettingsBloc } from './settings/settings-bloc'
import type { Preferences } from './storage/preferences'

/**
 * Services that live as long as the app, by name. Each feature declares its own next to the class:
 *
 *     declare module '../../core/services' {
 *       interface AppServices { readonly likes: OptimisticToggles }
 *     }
 */
export interface AppServices {
  readonly api: Api
  readonly rest: AuthenticatedRestClient
  readonly events: AppEventBus
  readonly preferences: Preferences
  readonly analytics: AnalyticsService
  readonly config: AppConfig
  readonly auth: AuthBloc
  readonly settings: SettingsBloc
  readonly status: AppStatusBloc
  readonly remoteConfig: RemoteConfigService
  readonly push: PushNotificationBloc
  readonly navigator: PageNavigator
  readonly sounds: SoundFeedbackService
}

/** The services that a class needs: `constructor({ api, events }: PickServices<'api' | 'events'>)`. */
export type PickServices<Name extends keyof AppServices> = Pick<AppServices, Name>
