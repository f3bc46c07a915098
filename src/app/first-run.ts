import type { ComponentType } from 'react'

/** What lies over the app until a new user is through it. Without one, everybody is. */
export const FirstRun = undefined as ComponentType | undefined
