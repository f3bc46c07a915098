/** Calls `listener` when the device connects to a network or loses it. Returns the unsubscribe function. */
export function onNetworkChange(listener: () => void): () => void {
  addEventListener('online', listener)
  addEventListener('offline', listener)
  return () => {
    removeEventListener('online', listener)
    removeEventListener('offline', listener)
  }
}

/** Whether the device is connected to a network. The server may still be unreachable. */
export function hasNetwork(): boolean {
  return globalThis.navigator?.onLine !== false
}

/**
 * Whether the network is slow or expensive, so that nothing should be preloaded. False in browsers that don't
 * report this.
 */
export function isNetworkSlow(): boolean {
  const { connection } = navigator as { connection?: { saveData?: boolean; effectiveType?: string } }
  return connection?.saveData === true || /2g|3g/.test(connection?.effectiveType ?? '')
}
