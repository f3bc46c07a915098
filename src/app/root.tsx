import { lazy, Suspense, useEffect, useEffectEvent, useState } from 'react'
import { NavigatorContext } from '../core/navigation/navigator'
import { currentPage } from '../core/navigation/stacks'
import { useStateOf } from '../core/use-state-of'
import { Overlays } from '../design-system/overlay/overlays'
import { useLanguage } from '../l10n'
import { BlockOverlay } from './block-overlay'
import { FirstRun } from './first-run'
import { OfflineBanner } from './offline-banner'
import styles from './root.module.css'
import type { Services } from './services'
import { Shell } from './shell/shell'

const LanguageMenu = lazy(() => import('../features/developer/language-menu'))

/** After reconnecting, errors stay hidden for this long, because retries may still succeed. */
const reconnectGraceMs = 4000

interface RootProps {
  services: Services
  /** Called once, when the first page has been rendered. */
  onFirstPageRendered: () => void
}

/** The whole screen: the pages, and everything that can cover them. */
export function Root({ services, onFirstPageRendered }: RootProps) {
  const { navigator, tabs, settings, status, links } = services
  const isOffline = useStateOf(status, ({ connection }) => connection === 'error')
  const isReconnecting = useDelayedFalse(isOffline, reconnectGraceMs)
  const isBlocked = useStateOf(status, ({ blockInfo }) => blockInfo !== null)
  const hasLanguageMenu = useStateOf(settings, ({ showLanguageMenu }) => showLanguageMenu)
  const isNew = useStateOf(settings, ({ onboardingFinished }) => !onboardingFinished)
  // Testers can open the config page from the first run, which must then not cover that page.
  const isConfigPageOpen = useStateOf(
    navigator,
    (stacks) => currentPage(stacks).descriptor.name === '/devConfigScreen',
  )
  const isFirstRun = isNew && !isConfigPageOpen
  const hasLink = useStateOf(links, ({ pending }) => pending !== null)
  const [firstPage] = useState(() => currentPage(navigator.state))
  const hasFirstPageLoaded = useStateOf(firstPage, ({ status }) => status === 'success' || status === 'error')
  // The start-up must also continue if the user presses Back before the first page has loaded.
  const hasLeftFirstPage = useStateOf(navigator, (stacks) => currentPage(stacks) !== firstPage)
  const [isFirstPageRendered, setFirstPageRendered] = useState(false)
  if ((hasFirstPageLoaded || hasLeftFirstPage) && !isFirstPageRendered) setFirstPageRendered(true)
  const reportFirstPage = useEffectEvent(onFirstPageRendered)

  useEffect(() => {
    if (isFirstPageRendered) reportFirstPage()
  }, [isFirstPageRendered])

  // The `lang` attribute determines the voice of screen readers and the variant of Chinese characters.
  const language = useLanguage()
  useEffect(() => {
    document.documentElement.lang = language
  }, [language])

  return (
    <NavigatorContext value={navigator}>
      <div
        className={styles.app}
        data-offline={isOffline || undefined}
        data-reconnecting={isReconnecting || undefined}
        inert={isBlocked}
      >
        <Overlays>
          <div className={styles.pages} inert={isFirstRun}>
            <Shell navigator={navigator} tabs={tabs} />
          </div>
          {isFirstRun && <FirstRun services={services} hasLink={hasLink} />}
        </Overlays>
      </div>
      <OfflineBanner isShown={isOffline} />
      {hasLanguageMenu && (
        <Suspense>
          <LanguageMenu settings={settings} />
        </Suspense>
      )}
      {isBlocked && <BlockOverlay status={status} />}
    </NavigatorContext>
  )
}

/** Returns `isTrue`, but changes from true to false only after the delay. */
function useDelayedFalse(isTrue: boolean, delayMs: number): boolean {
  const [delayedValue, setDelayedValue] = useState(isTrue)
  if (isTrue && !delayedValue) setDelayedValue(true)
  useEffect(() => {
    if (isTrue) return
    const timer = setTimeout(() => setDelayedValue(false), delayMs)
    return () => clearTimeout(timer)
  }, [isTrue, delayMs])
  return delayedValue
}
