import type { AppEventBus } from '../../core/events'

/**
 * Lets the pages reload the user's bricks once the server is reachable again. Called when the response to a
 * change was lost, because the server may have saved what the app has reverted.
 */
export function reloadOnceReconnected(events: AppEventBus): void {
  const unsubscribe = events.on('ConnectionRestored', () => {
    unsubscribe()
    events.send('PartsChanged', { isFromOtherDevice: true })
  })
}
