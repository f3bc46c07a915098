import type { AppEventBus } from '../../core/events'

/** Event buses that are waiting for the connection. One reload is enough for all changes until then. */
const waitingBuses = new WeakSet<AppEventBus>()

/**
 * Lets the pages reload the user's bricks once the server is reachable again. Called when the response to a
 * change was lost, because the server may have saved what the app has reverted.
 */
export function reloadOnceReconnected(events: AppEventBus): void {
  if (waitingBuses.has(events)) return
  waitingBuses.add(events)
  const unsubscribe = events.on('ConnectionRestored', () => {
    unsubscribe()
    waitingBuses.delete(events)
    events.send('PartsChanged', { isFromOtherDevice: true })
  })
}
