import { createContext, use, useEffectEvent, useInsertionEffect } from 'react'
import { backHandlers } from './back-handlers'

/** The page that a component stands on; undefined in what lies over the pages. */
export const PageContext = createContext<object | undefined>(undefined)

/**
 * Gives the phone's Back something to do before it moves between pages: once for each `place` that it leads out of.
 * `false`: the user is nowhere that it could. `steps`: how often it leads back until the page itself closes.
 */
export function useBackHandler(key: string | number | boolean, back: () => void, count = 1): void {
  const page = use(PageContext)
  const goBack = useEffectEvent(back)
  // The only kind of effect that lasts while the page is hidden below another one: Back comes to it later.
  useInsertionEffect(() => {
    if (key === false) return undefined
    const cleanUps = Array.from({ length: count }, () => backHandlers.register(() => goBack(), page))
    return () => cleanUps.forEach((cleanUp) => cleanUp())
  }, [key, page, count])
}
