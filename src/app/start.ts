import { BrowserHistory } from '../core/navigation/browser-history'
import { backHandlers } from '../core/navigation/back-handlers'
import { currentPage } from '../core/navigation/stacks'
import { saveTimeZone } from '../core/settings/app-config'
import { onChange } from '../core/state-holder'
import { wait } from '../core/wait'
import { retryFailedImages } from '../design-system/image/app-image'
import { showErrorToast, showToast } from '../design-system/toast/toast'
import { watchReviews } from '../features/community/post/watch-reviews'
import { getText } from '../l10n'
import { watchNativeBackTransitions } from '../platform/back-swipe'
import { watchForUpdates } from '../platform/app-update'
import { clearNotifications } from '../platform/notifications'
import { restoreLostFocus } from './restore-focus'
import { watchLifecycle } from './lifecycle'
import { linkInAddress } from './links/link-in-address'
import type { Services } from './services'

/** Restores the open pages after a reload, and connects the services with each other. */
export function startServices(services: Services): void {
  const { auth, settings, analytics, status, remoteConfig, navigator, events } = services
  if (settings.state.isFirstLaunch) analytics.logAnalyticsEvent('first_launch')
  analytics.logAnalyticsEvent('start_session')

  watchNativeBackTransitions()
  restoreLostFocus()
  const history = new BrowserHistory(navigator, window)
  history.start()
  navigator.subscribe(history.scheduleSync)
  backHandlers.subscribe(history.scheduleSync)
  watchLifecycle(services)
  events.on('PileMovedToPocket', ({ pocket }) =>
    showToast(getText()('pileInPocketNotice', { count: pocket }), { durationMs: 5000 }),
  )
  events.on('PreviousUserRestored', () =>
    showToast(getText()('Your things are back. What you did in the meantime has stayed behind'), {
      durationMs: 8000,
    }),
  )
  // Not in the sign-in sheet: without a separate window, signing in ends with a restart of the app.
  auth.on('signInStatus', (signInStatus) => signInStatus === 'error' && showErrorToast())
  events.on('ConnectionRestored', () => {
    void settings.loadLocale()
    retryFailedImages()
  })
  onChange(
    navigator,
    (stacks) => currentPage(stacks).descriptor.id,
    () => status.pageShown(),
  )
  events.on('ProfilesMerged', ({ from, to }) => {
    void import('../features/photo/pending-photos').then(({ pendingPhotos }) =>
      pendingPhotos.moveToUser(from, to),
    )
  })
  watchReviews(services)
  status.watchConnectivity()
  void remoteConfig.initRemoteConfig()
}

/** Opens the first page, or the page to which a link leads. Called once the user is known. */
export function runSignedInStartUp({ navigator, links, settings, userParts }: Services): void {
  void userParts.load()
  const findLink = () => linkInAddress(new URL(location.href))
  const link = findLink()
  const openLink = () => {
    if (!settings.state.onboardingFinished) return
    links.openPending()
    // A reload should restore the open pages, not follow the link again.
    if (findLink()) window.history.replaceState(window.history.state, '', '/')
  }
  if (link) links.linkReceived(link)
  openLink()
  links.on('pending', openLink)
  settings.on('onboardingFinished', openLink)
  // The history entries of the first run all contain the link's address, and Back may lead to any of them.
  window.addEventListener('popstate', openLink)
  navigator.start()
}

/** Starts everything that can wait until the first page is visible. */
export function runStartUpAfterFirstPage(services: Services): void {
  const { navigator, settings, analytics, preferences, remoteConfig, push, scans, profile, ideaProgress } =
    services
  const { events, status, userParts } = services
  // Users who came through a link should not be distracted by prompts.
  const canPrompt = () => navigator.isAtRoot && !services.links.state.hasOpenedLink
  void profile.load()
  void scans.load()
  status.onForeground(() => void userParts.checkOtherDevices())
  navigator.on('tab', () => void userParts.checkOtherDevices())
  void ideaProgress.syncLastViewedPages()
  void import('../features/photo/discard-photo').then(({ watchDiscardedPhotos }) =>
    watchDiscardedPhotos(services),
  )
  const updateAnalyticsUser = () => {
    void import('../core/analytics/user-counters').then(({ refreshAnalyticsUserCounters }) =>
      refreshAnalyticsUserCounters(analytics, preferences),
    )
    analytics.setAnalyticsUserProperties(remoteConfig.values)
  }
  updateAnalyticsUser()
  events.on('AccountChanged', ({ signedOut }) => {
    if (!signedOut) return
    updateAnalyticsUser()
    settings.applySound()
  })
  void push.setUpPushNotifications()
  void clearNotifications()
  // The server sends push messages in the language with which the device was registered.
  settings.on('locale', () => void push.setUpPushNotifications())
  void settings.loadSurveyBanner()
  void watchForUpdates(() => navigator.isAtRoot)
  requestIdleCallback(async () => {
    saveTimeZone(preferences)
    // Renders the other tabs in advance, so that they appear immediately when tapped.
    await navigator.loadOtherTabs()
    // Waits until the service worker has cached all files, so that loading the pages' code needs no network.
    // Without a valid certificate, there is none, and `ready` waits for ever.
    await Promise.race([window.navigator.serviceWorker?.ready, wait(10_000)])
    await navigator.prefetchAll()
  })
  if (settings.state.onboardingFinished) void showOnePrompt(services, canPrompt)
}

/** Shows at most one prompt per start. */
async function showOnePrompt(services: Services, canPrompt: () => boolean): Promise<void> {
  if (!canPrompt()) return
  const { offerPendingPhoto } = await import('../features/photo/offer-pending-photo')
  if (!canPrompt() || (await offerPendingPhoto(services))) return
  const { offerNotifications } = await import('../features/onboarding/notifications/notification-prompt')
  // Notifications can't be turned on while the server is unreachable. The next start asks instead.
  if (canPrompt() && services.status.state.connection === 'success') void offerNotifications(services)
}
