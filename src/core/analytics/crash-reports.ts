import type { AuthenticatedRestClient } from '../api/rest'
import type { AppConfig } from '../settings/app-config'

/** One page can't flood the server with the same trouble. */
const maxReports = 20

/**
 * Tells our server of every error that nobody has caught, from now on; what is caught and still a fault of ours goes to
 * `reportError`. Gives the function to call once the user is known.
 */
export function reportCrashes({ server, clientBundle }: Pick<AppConfig, 'server' | 'clientBundle'>) {
  const reportedMessages = new Set<string>()
  let send = (path: `/${string}`, options: RequestInit): Promise<unknown> => fetch(server + path, options)
  const report = (error: unknown) => {
    const { message, stack } = error instanceof Error ? error : new Error(String(error))
    if (reportedMessages.has(message) || reportedMessages.size >= maxReports) return
    reportedMessages.add(message)
    const headers = { 'Content-Type': 'application/json', 'Client-Version': clientBundle }
    const body = JSON.stringify({ message, stack, isFatal: false })
    send('/crashes', { method: 'POST', headers, body }).catch(() => {})
  }
  addEventListener('error', ({ error, message }) => {
    // That a size changed again while it was looked at is told a frame later: no harm is done.
    if (!message.startsWith('ResizeObserver loop')) report(error ?? message)
  })
  addEventListener('unhandledrejection', ({ reason }) => report(reason))
  return (rest: Pick<AuthenticatedRestClient, 'request'>) => {
    send = (path, options) => rest.request(path, options)
  }
}
