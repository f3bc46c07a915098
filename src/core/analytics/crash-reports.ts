import type { AuthenticatedRestClient } from '../api/rest'
import type { AppConfig } from '../settings/app-config'

/** Maximum number of reports until the page is reloaded. */
const maxReports = 20

/**
 * Reports all uncaught errors to the server; for a bug that is caught, call the browser's `reportError`.
 * Returns a function that makes later reports include the user's token.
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
    // Browsers report this harmless warning if a size changes while it is being observed.
    if (!message.startsWith('ResizeObserver loop')) report(error ?? message)
  })
  addEventListener('unhandledrejection', ({ reason }) => report(reason))
  return (rest: Pick<AuthenticatedRestClient, 'request'>) => {
    send = (path, options) => rest.request(path, options)
  }
}
