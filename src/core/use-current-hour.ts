import { useSyncExternalStore } from 'react'

/**
 * Renders a component that shows ages or words such as "today" again, if the user returns to the app in another
 * hour.
 */
export function useCurrentHour(): number {
  return useSyncExternalStore(subscribe, () => Math.floor(Date.now() / 3_600_000))
}

function subscribe(notify: () => void): () => void {
  document.addEventListener('visibilitychange', notify)
  return () => document.removeEventListener('visibilitychange', notify)
}
