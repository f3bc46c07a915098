import type { Incoming } from '../http/incoming'
import type { Accounts, Session } from './accounts'

const lifetime = 365 * 24 * 3600

/** The cookie tells the submit form, which no token reaches, whose browser it is in. */
export function sessionAnswer(request: Incoming, session: Session): Response {
  const secure = new URL(request.url).protocol === 'https:' ? '; Secure' : ''
  const cookie = `session=${session.refresh_token}; Path=/submit; Max-Age=${lifetime}; HttpOnly; SameSite=Strict${secure}`
  return Response.json(session, { headers: { 'Set-Cookie': cookie } })
}

/** undefined: nobody has signed in here. */
export function accountOfBrowser(request: Incoming, accounts: Accounts): string | undefined {
  const token = /(?:^|;\s*)session=([\w-]+)/.exec(request.headers.get('cookie') ?? '')?.[1]
  return token && accounts.accountWith(token)
}
