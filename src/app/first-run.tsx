import type { ComponentProps } from 'react'
import type FirstRunPage from '../features/onboarding/first-run/first-run-page'

let Page: typeof FirstRunPage | undefined

/** To be done before the first picture: somebody new must not see the app flash up first. */
export async function loadFirstRun(): Promise<void> {
  Page = (await import('../features/onboarding/first-run/first-run-page')).default
}

/** What lies over the app until a new user is through it. */
export function FirstRun(props: ComponentProps<typeof FirstRunPage>) {
  return Page && <Page {...props} />
}
