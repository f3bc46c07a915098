import * as v from 'valibot'
import { HttpError } from '../http/errors'
import type { Incoming } from '../http/incoming'
import type { Route } from '../http/router'
import { sessionAnswer } from './cookie'
import { playedProviderRoutes } from './played-provider'
import { signInRoutes } from './sign-in'

/** As `newCode` makes it: one that is easily guessed would open an account to others. */
const refreshRequest = v.object({ refresh_token: v.pipe(v.string(), v.regex(/^[\w-]{43}$/)) })

/** A form on another site would put its visitor's browser into another account. */
function mustBeAskedByApp(request: Incoming): void {
  if (request.headers.get('sec-fetch-site') === 'cross-site')
    throw new HttpError(403, 'FORBIDDEN', 'Only the app itself may sign in here')
}

export const authRoutes: Route[] = [
  ...signInRoutes,
  ...playedProviderRoutes,
  {
    method: 'POST',
    path: '/auth/anonymous',
    answer: (request, { accounts, limits }) => {
      mustBeAskedByApp(request)
      limits.newAccount(request.address)
      return sessionAnswer(request, accounts.signInAnonymously())
    },
  },
  {
    method: 'POST',
    path: '/auth/refresh',
    answer: (request, { accounts, limits }) => {
      mustBeAskedByApp(request)
      const { refresh_token: token } = request.readJson(refreshRequest)
      if (!accounts.accountWith(token)) limits.newAccount(request.address)
      return sessionAnswer(request, accounts.refresh(token))
    },
  },
  {
    method: 'DELETE',
    path: '/auth/account',
    answer: async (request, { accounts, photos, push }) => {
      const account = accounts.check(request.headers.get('authorization'))
      accounts.delete(account)
      await photos.removeLost()
      push.closeFor(account)
      return new Response(null, { status: 204 })
    },
  },
]
