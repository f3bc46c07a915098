import { useSyncExternalStore } from 'react'

/** Renders the component again when the user returns in another hour, for ages and words such as "today". */
export function useHourlyRender(): void {
  useSyncExternalStore(subscribe, () => Math.floor(Date.now() / 3_600_000))
}

function subscribe(notify: () => void): () => void {
  document.addEventListener('visibilitychange', notify)
  return () => document.removeEventListener('visibilitychange', notify)
}
