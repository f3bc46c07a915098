import './platform/polyfills'
import './design-system/styles.css'
import './app/frame.css'
import { createRoot } from 'react-dom/client'
import { loadFirstRun } from './app/first-run'
import { Root } from './app/root'
import { createServices } from './app/services'
import { hideSplash } from './app/splash'
import { runSignedInStartUp, runStartUpAfterFirstPage, startServices } from './app/start'
import { StartFailed } from './app/start-failed'
import { reportCrashes } from './core/analytics/crash-reports'
import { currentPage } from './core/navigation/stacks'
import { readAppConfig } from './core/settings/app-config'
import { openStorage, Preferences } from './core/storage/preferences'

const authenticateCrashReports = reportCrashes(readAppConfig(new Preferences(openStorage())))
const root = createRoot(document.getElementById('app')!, { onCaughtError: reportError })

/**
 * Called without a top-level `await`: the language files import from this module's bundle, so they can't load
 * before this module has finished.
 */
async function start(): Promise<void> {
  const services = createServices()
  authenticateCrashReports(services.rest)
  startServices(services)
  const { auth, settings, navigator } = services
  const languageLoaded = settings.loadLocale()
  const signedIn = Promise.all([languageLoaded, auth.initUserRequested()]).then(() =>
    runSignedInStartUp(services),
  )
  if (settings.state.onboardingFinished) {
    // Loads the page's code while the user is being signed in.
    currentPage(navigator.state).prefetch()
    await signedIn
  } else await loadFirstRun(languageLoaded)
  const handleFirstPageRendered = () => {
    performance.mark('first screen')
    hideSplash()
    runStartUpAfterFirstPage(services)
  }
  root.render(<Root services={services} onFirstPageRendered={handleFirstPageRendered} />)
  // The first run is visible without waiting for the server. The page below it opens once the user is known.
  await signedIn
}

start().catch((error: unknown) => {
  reportError(error)
  // If the browser is too old, the splash screen says so and must stay.
  if (!document.querySelector('#splash.failed')) hideSplash()
  root.render(<StartFailed />)
})
