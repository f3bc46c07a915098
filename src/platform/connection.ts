/** Tells when the device joins or leaves a network. Whether the server can be reached is another question. */
export function onNetworkChange(listener: () => void): () => void {
  addEventListener('online', listener)
  addEventListener('offline', listener)
  return () => {
    removeEventListener('online', listener)
    removeEventListener('offline', listener)
  }
}

/** Without one there is no use in asking; with one the server may still be away. */
export function hasNetwork(): boolean {
  return globalThis.navigator?.onLine !== false
}

/** Or costly: then only what the user waits for is loaded. Browsers that can't tell are taken to have a good one. */
export function isNetworkSlow(): boolean {
  const { connection } = navigator as { connection?: { saveData?: boolean; effectiveType?: string } }
  return connection?.saveData === true || /2g|3g/.test(connection?.effectiveType ?? '')
}
