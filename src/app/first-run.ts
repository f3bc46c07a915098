import { lazy } from 'react'

export const loadFirstRun = () => import('../features/onboarding/first-run/first-run-page')

/** What lies over the app until a new user is through it. */
export const FirstRun = lazy(loadFirstRun)
