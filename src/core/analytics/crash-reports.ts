import type { AuthenticatedRestClient } from '../api/rest'

/** One page can't flood the server with the same trouble. */
const mostReports = 20

/** Tells our server of every error that nobody has caught. */
export function reportCrashes(rest: Pick<AuthenticatedRestClient, 'request'>): void {
  const reported = new Set<string>()
  const report = (error: unknown) => {
    const { message, stack } = error instanceof Error ? error : new Error(String(error))
    if (reported.has(message) || reported.size >= mostReports) return
    reported.add(message)
    const body = JSON.stringify({ message, stack, isFatal: false })
    rest
      .request('/crashes', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
      .catch(() => {})
  }
  addEventListener('error', ({ error, message }) => report(error ?? message))
  addEventListener('unhandledrejection', ({ reason }) => report(reason))
}
