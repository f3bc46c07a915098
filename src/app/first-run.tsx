import { type ComponentProps, useEffect, useState } from 'react'
import type FirstRunPage from '../features/onboarding/first-run/first-run-page'
import { hideSplash } from './splash'

let Page: typeof FirstRunPage | undefined
let languageLoaded: Promise<void>

/**
 * To be done before the first picture: somebody new must not see the app flash up first. The page is drawn below the
 * splash while its texts and letters still come.
 */
export async function loadFirstRun(promise: Promise<void>): Promise<void> {
  languageLoaded = promise
  Page = (await import('../features/onboarding/first-run/first-run-page')).default
}

/** What lies over the app until a new user is through it. */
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
