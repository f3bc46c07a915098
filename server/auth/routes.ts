import * as v from 'valibot'
import { HttpError } from '../http/errors'
import type { Incoming } from '../http/incoming'
import type { Route } from '../http/router'
import type { Services } from '../services'
import { newCode } from './codes'
import { phoneOfBrowser, sessionAnswer } from './cookie'
import { playedProviderRoutes } from './played-provider'
import { signInRoutes } from './sign-in'

/** As `newCode` makes it: one that is easily guessed would open an account to others. */
const refreshRequest = v.object({ refresh_token: v.pipe(v.string(), v.regex(/^[\w-]{43}$/)) })
/** `known`: the app finds nothing stored, and asks whether it has been here before. */
const anonymousRequest = v.object({ known: v.optional(v.boolean()) })

/** A form on another site would put its visitor's browser into another account. */
function mustBeAskedByApp(request: Incoming): void {
  if (request.headers.get('sec-fetch-site') === 'cross-site')
    throw new HttpError(403, 'FORBIDDEN', 'Only the app itself may sign in here')
}

function goOnAs(phone: string, request: Incoming, { accounts, limits }: Services): Response {
  if (!accounts.accountOf(phone)) limits.newAccount(request.address)
  return sessionAnswer(request, accounts.sessionOf(phone))
}

export const authRoutes: Route[] = [
  ...signInRoutes,
  ...playedProviderRoutes,
  {
    method: 'POST',
    path: '/auth/anonymous',
    answer: (request, services) => {
      mustBeAskedByApp(request)
      const { known } = request.readJson(anonymousRequest)
      // Without HTTPS browsers don't say where a request comes from.
      const isFromApp = (request.headers.get('sec-fetch-site') ?? 'same-origin') === 'same-origin'
      const phone = known && isFromApp ? phoneOfBrowser(request) : undefined
      return goOnAs(phone ?? newCode(), request, services)
    },
  },
  {
    method: 'POST',
    path: '/auth/refresh',
    answer: (request, services) => {
      mustBeAskedByApp(request)
      return goOnAs(request.readJson(refreshRequest).refresh_token, request, services)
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
