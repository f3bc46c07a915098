/** A page of another provider beside the app, and what it leaves for the app in this browser's storage. */
export interface SignInWindow {
  /**
   * To be called in the handler of a tap: only then do browsers open a window. Where they open none, the page takes the
   * app's place, which starts again afterwards. Done when the window has closed.
   */
  open(createUrl: (hasWindow: boolean) => Promise<string>): Promise<void>
  /** Calls `react` when another window has stored something at this key; gives the function that ends it. */
  onStorageChange(key: string, listener: () => void): () => void
}

/** In milliseconds. */
const pollIntervalMs = 300

export const signInWindow: SignInWindow = {
  async open(createUrl) {
    const popup = window.open('', '_blank', 'popup,width=420,height=720')
    try {
      const url = await createUrl(popup !== null)
      if (!popup) {
        // The page at its end brings the user back here.
        sessionStorage.setItem('signInPlace', JSON.stringify(history.state))
        return location.assign(url)
      }
      popup.location.replace(url)
    } catch (error) {
      popup?.close()
      throw error
    }
    while (!popup.closed) await new Promise((resolve) => setTimeout(resolve, pollIntervalMs))
  },
  onStorageChange(key, listener) {
    const handleStorage = (event: StorageEvent) => {
      if (event.key === key && event.newValue !== null) listener()
    }
    addEventListener('storage', handleStorage)
    return () => removeEventListener('storage', handleStorage)
  },
}

/** A secret text, and the digest by which a server knows its holder. */
export async function createPkceChallenge(): Promise<{
  readonly verifier: string
  readonly challenge: string
}> {
  const verifier = toBase64Url(crypto.getRandomValues(new Uint8Array(32)))
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier))
  return { verifier, challenge: toBase64Url(new Uint8Array(digest)) }
}

function toBase64Url(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '')
}
