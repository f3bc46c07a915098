import { sha256, toBase64Url } from './sha256'

/**
 * Window in which the user signs in with a provider such as Google. Its last page stores the result in
 * `localStorage`.
 */
export interface SignInWindow {
  /**
   * Opens the window and resolves when it is closed. Call this in the handler of a tap, because browsers
   * block windows that open by themselves. If the window is blocked nevertheless, the sign-in page replaces
   * the app, which restarts afterwards.
   */
  open(createUrl: (hasWindow: boolean) => Promise<string>): Promise<void>
  /** Calls `listener` when another window stores a value under this key. Returns the unsubscribe function. */
  onStorageChange(key: string, listener: () => void): () => void
}

const pollIntervalMs = 300

export const signInWindow: SignInWindow = {
  async open(createUrl) {
    const popup = window.open('', '_blank', 'popup,width=420,height=720')
    try {
      const url = await createUrl(popup !== null)
      if (!popup) {
        // The last page of the sign-in restores this history entry when it returns to the app.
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

/**
 * Creates a secret `verifier`, and its hash, the `challenge`. The server receives the hash first, and later
 * recognises the client by the secret.
 */
export async function createPkceChallenge(): Promise<{
  readonly verifier: string
  readonly challenge: string
}> {
  const verifier = toBase64Url(crypto.getRandomValues(new Uint8Array(32)))
  return { verifier, challenge: await sha256(new TextEncoder().encode(verifier)) }
}
