import { createContext, use, useEffectEvent, useInsertionEffect } from 'react'
import { backHandlers } from './back-handlers'

/** The page that contains the component; undefined in overlays. */
export const PageContext = createContext<object | undefined>(undefined)

/**
 * Lets Back call `back` instead of closing the page. `key`: identifies what Back leaves, such as the current
 * step; false while Back should close the page. `count`: how often Back can be pressed until it closes the
 * page.
 */
export function useBackHandler(key: string | number | boolean, back: () => void, count = 1): void {
  const page = use(PageContext)
  const goBack = useEffectEvent(back)
  // React cleans up all other kinds of effects while the page is hidden, but Back may still return to it.
  useInsertionEffect(() => {
    if (key === false) return undefined
    const cleanUps = Array.from({ length: count }, () => backHandlers.register(() => goBack(), page))
    return () => cleanUps.forEach((cleanUp) => cleanUp())
  }, [key, page, count])
}
