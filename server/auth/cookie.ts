import type { HttpRequest } from '../http/request'
import type { Accounts, Session } from './accounts'

const maxAgeSeconds = 365 * 24 * 3600

/**
 * Returns the session and sets two cookies. "phone" contains the refresh token: the web page for submitting
 * ideas needs it, and so does the app if the browser has cleared its storage. "here" tells the app that it
 * was used in this browser before.
 */
export function sessionResponse(request: HttpRequest, session: Session): Response {
  const isSecure = new URL(request.url).protocol === 'https:'
  const attributes = `; Path=/; Max-Age=${maxAgeSeconds}${isSecure ? '; Secure' : ''}`
  const response = Response.json(session)
  response.headers.append(
    'Set-Cookie',
    `phone=${session.refresh_token}; HttpOnly; SameSite=Strict${attributes}`,
  )
  response.headers.append('Set-Cookie', `here=1; SameSite=Lax${attributes}`)
  return response
}

export function refreshTokenFromCookie(request: HttpRequest): string | undefined {
  return /(?:^|;\s*)phone=([\w-]{43})(?:;|$)/.exec(request.headers.get('cookie') ?? '')?.[1]
}

/** Returns undefined if the app was never used in this browser. */
export function accountFromCookie(request: HttpRequest, accounts: Accounts): string | undefined {
  const refreshToken = refreshTokenFromCookie(request)
  return refreshToken && accounts.findAccount(refreshToken)
}
