import { AnalyticsService } from '../core/analytics/analytics'
import { ServerAnalytics } from '../core/analytics/server-analytics'
import { ApiClient } from '../core/api/client'
import { ResponseCache } from '../core/api/response-cache'
import { AuthenticatedRestClient } from '../core/api/rest'
import { AppEventBus } from '../core/events'
import { syncTogglesFromResponse } from '../core/optimistic-toggles'
import type { AppServices } from '../core/services'
import { backHandlers } from '../core/navigation/back-handlers'
import { PageNavigator } from '../core/navigation/page-navigator'
import { tabs } from '../core/navigation/stacks'
import { PushNotificationBloc } from '../core/notifications/push-bloc'
import { ServerPush } from '../core/notifications/server-push'
import { AuthBloc } from '../core/session/auth-bloc'
import { Session } from '../core/session/session'
import { readAppConfig } from '../core/settings/app-config'
import { AppStatusBloc } from '../core/settings/app-status-bloc'
import { RemoteConfigService } from '../core/settings/remote-config'
import { endFirstRun, launchedPreference, SettingsBloc } from '../core/settings/settings-bloc'
import { deleteCachedPhotos } from '../core/storage/image-cache'
import { openStorage, Preferences } from '../core/storage/preferences'
import { PartCatalogBloc } from '../features/catalogue/catalogue-bloc'
import { Follows } from '../features/community/follows'
import { Likes } from '../features/community/likes'
import { AbuseReportService } from '../features/community/report/abuse-reports'
import { createSavedIdeas } from '../features/ideas/saved-ideas'
import { IdeaProgressService } from '../features/instructions/progress/idea-progress-service'
import { PartEditTipsBloc } from '../features/part-tips/part-edit-tips-bloc'
import { UserPartsDataBloc } from '../features/parts-source/user-parts-bloc'
import { ScansSummaryBloc } from '../features/pockets/scans-bloc'
import { UserProfileBloc } from '../features/profile/profile-bloc'
import { showErrorToast } from '../design-system/toast/toast'
import { onLanguageChange, currentLanguage } from '../l10n'
import { hasVisitedBefore } from '../platform/device'
import { keepaliveFetch, fetchThroughServiceWorker } from '../platform/service-worker-fetch'
import { signInWindow } from '../platform/sign-in-window'
import { soundFeedback } from '../platform/sound-feedback'
import { OneLinkBloc } from './links/one-link-bloc'
import { openLinks } from './links/open-link'
import { roots, routes } from './routes'
import { TabsBloc } from './shell/tabs-bloc'

/** The services that pages can use, and those that only the start-up code needs. */
export type Services = AppServices & {
  readonly tabs: TabsBloc
  readonly links: OneLinkBloc
}

export function createServices(): Services {
  const preferences = new Preferences(openStorage())
  const config = readAppConfig(preferences)
  const events = new AppEventBus()
  const session = new Session(config.server, preferences)
  const responseCache = new ResponseCache(preferences)
  // Registered before all other listeners. Their requests must not get cached responses that depend on the
  // previous user's bricks.
  events.on('UserChanged', () => responseCache.resetPartsVersions(session.uid!))
  const api = new ApiClient(config, session, responseCache, keepaliveFetch)
  const rest = new AuthenticatedRestClient(config, session)
  const analytics = new AnalyticsService(
    new ServerAnalytics(rest, new AuthenticatedRestClient(config, session, fetchThroughServiceWorker)),
  )
  const auth = new AuthBloc({ api, config, session, preferences, events, analytics, signInWindow })
  // If the browser has deleted the app's storage, returning users skip the first run, which would overwrite
  // their favourite topics.
  if (!preferences.get(launchedPreference) && hasVisitedBefore()) endFirstRun(preferences)
  const settings = new SettingsBloc({ api, preferences, analytics, sounds: soundFeedback })

  const firstTab = settings.state.onboardingFinished ? 'ideas' : 'workshop'
  const navigator: PageNavigator = new PageNavigator(
    { routes, roots, backHandlers, services: () => services },
    firstTab,
  )
  const showImportDialog = (exportId: string) => {
    const opening = import('../features/pockets/transfer/import-dialog').then(({ openImportDialog }) =>
      openImportDialog(services, exportId),
    )
    opening.catch(showErrorToast)
  }
  const status = new AppStatusBloc({ api, config, events })
  const services: Services = {
    preferences,
    config,
    events,
    analytics,
    api,
    rest,
    settings,
    navigator,
    tabs: new TabsBloc(navigator, routes),
    auth,
    ideaProgress: new IdeaProgressService({ api, events, preferences, auth }),
    status,
    remoteConfig: new RemoteConfigService(rest, preferences),
    scans: new ScansSummaryBloc({ api, events, analytics }),
    userParts: new UserPartsDataBloc({ api, events, preferences, analytics }),
    catalogue: new PartCatalogBloc({ api, events, preferences }),
    tips: new PartEditTipsBloc({ preferences }),
    savedIdeas: createSavedIdeas(api, events),
    profile: new UserProfileBloc({ api, events }),
    likes: new Likes({ api, events, analytics, sounds: soundFeedback }),
    follows: new Follows({ api, events, analytics, sounds: soundFeedback }),
    abuseReports: new AbuseReportService({ api }),
    sounds: soundFeedback,
    push: new PushNotificationBloc({
      api,
      events,
      analytics,
      preferences,
      status,
      pushClient: new ServerPush(rest, preferences, currentLanguage),
      openLinks: (payload) => openLinks({ navigator, config, showImportDialog }, payload),
    }),
    links: new OneLinkBloc(analytics, (payload) =>
      openLinks({ navigator, config, showImportDialog }, payload),
    ),
  }
  const showProfileDot = () => {
    const { isSignInAdvised, hasNewPuzzles } = services.profile.state
    services.tabs.setProfileDot(isSignInAdvised || hasNewPuzzles || !settings.state.surveyBannerSeen)
  }
  services.profile.subscribe(showProfileDot)
  settings.subscribe(showProfileDot)
  services.tips.subscribe(() => services.tabs.setCovered(services.tips.state.isCovering))
  onLanguageChange(() => events.send('LanguageChanged', {}))
  const toggles = [services.likes, services.follows, services.savedIdeas]
  api.onRequestStarted = () => syncTogglesFromResponse(toggles)
  events.on('AccountChanged', ({ signedOut }) => {
    if (!signedOut) return
    // The next user must not find pages that the previous user has left open, such as photos. In the current
    // tab, the page with the sign-out button returns to the first page itself.
    for (const tab of tabs) if (tab !== navigator.state.tab) navigator.popToFirst(tab)
    void deleteCachedPhotos()
  })
  // Removes hidden content from cached responses, so that it doesn't reappear while the app is offline.
  const hideInCache = (id: string) => session.uid && responseCache.patch(session.uid, { id, is_hidden: true })
  events.on('CraftHidden', ({ id }) => hideInCache(id))
  events.on('IdeaHidden', ({ id }) => hideInCache(id))
  events.on('UserHidden', ({ userId }) => hideInCache(userId))
  events.on('UserChanged', () => {
    for (const toggle of toggles) toggle.reset()
  })
  return services
}
