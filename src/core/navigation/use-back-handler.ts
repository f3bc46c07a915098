import { createContext, use, useEffectEvent, useInsertionEffect } from 'react'
import { backHandlers } from './back-handlers'

/** The page that contains the component; undefined in overlays. */
export const PageContext = createContext<object | undefined>(undefined)

/**
 * Lets Back call `back` instead of closing the page. `key`: identifies the view that Back leaves, such as a
 * step of the introduction; false if Back should close the page. `count`: how many times Back calls `back`
 * before it closes the page.
 */
export function useBackHandler(key: string | number | boolean, back: () => void, count = 1): void {
  const page = use(PageContext)
  const goBack = useEffectEvent(back)
  // Back may return to a hidden page, so the page's handlers must stay registered. While a page is hidden,
  // React cleans up all effects except insertion effects.
  useInsertionEffect(() => {
    if (key === false) return undefined
    const cleanUps = Array.from({ length: count }, () => backHandlers.register(() => goBack(), page))
    return () => cleanUps.forEach((cleanUp) => cleanUp())
  }, [key, page, count])
}
