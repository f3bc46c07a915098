import { type ComponentProps, useEffect, useState } from 'react'
import type FirstRunPage from '../features/onboarding/first-run/first-run-page'
import { hideSplash } from './splash'

let Page: typeof FirstRunPage | undefined
/** Resolves when the texts and fonts have loaded. Until then, the splash screen covers the first run. */
let languageLoaded: Promise<void>

/** Call this before the first render: otherwise, new users would briefly see the app. */
export async function loadFirstRun(whenLanguageLoaded: Promise<void>): Promise<void> {
  languageLoaded = whenLanguageLoaded
  Page = (await import('../features/onboarding/first-run/first-run-page')).default
}

/** The introduction for new users. It covers the app until they have finished it. */
export function FirstRun(props: Omit<ComponentProps<typeof FirstRunPage>, 'isVisible'>) {
  const [isVisible, setVisible] = useState(false)
  useEffect(() => {
    void languageLoaded.then(() => {
      hideSplash()
      setVisible(true)
    })
  }, [])
  return Page && <Page {...props} isVisible={isVisible} />
}
