import { useEffect, useEffectEvent } from 'react'
import { overlays } from './overlays'

/**
 * Gives the phone's Back something to do before it moves between pages: once for each `place` that it leads out of.
 * `false`: the user is nowhere that it could.
 */
export function useBack(place: string | number | boolean, back: () => void): void {
  const goBack = useEffectEvent(back)
  useEffect(() => (place === false ? undefined : overlays.opened(() => goBack())), [place])
}
