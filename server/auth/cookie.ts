import type { HttpRequest } from '../http/request'
import type { Accounts, Session } from './accounts'

const maxAgeSeconds = 365 * 24 * 3600

/**
 * The first cookie tells whose browser it is where no token can: to the submit form, and when the browser has deleted all
 * that the app had stored. The second one tells the app itself that somebody has been here.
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

/** undefined: nobody has used the app here. */
export function accountFromCookie(request: HttpRequest, accounts: Accounts): string | undefined {
  const refreshToken = refreshTokenFromCookie(request)
  return refreshToken && accounts.findAccount(refreshToken)
}
