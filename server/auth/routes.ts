import * as v from 'valibot'
import { HttpError } from '../http/errors'
import type { HttpRequest } from '../http/request'
import type { Route } from '../http/router'
import type { Services } from '../services'
import { randomSecret } from './secrets'
import { refreshTokenFromCookie, sessionResponse } from './cookie'
import { localProviderRoutes } from './local-provider'
import { signInRoutes } from './sign-in'

/**
 * Accepts only tokens in the format of `randomSecret`. The server creates an account for each unknown token,
 * and if a token were short, other people could guess it.
 */
const refreshRequestSchema = v.object({ refresh_token: v.pipe(v.string(), v.regex(/^[\w-]{43}$/)) })
/**
 * `known`: whether the app has lost its stored session. The server then restores the account from the cookie.
 */
const anonymousRequestSchema = v.object({ known: v.optional(v.boolean()) })

/** Prevents forms on other sites from signing the user in to somebody else's account. */
function assertNotCrossSite(request: HttpRequest): void {
  if (request.headers.get('sec-fetch-site') === 'cross-site')
    throw new HttpError(403, 'FORBIDDEN', 'Only the app itself may sign in here')
}

function respondWithSession(
  refreshToken: string,
  request: HttpRequest,
  { accounts, limits }: Services,
): Response {
  if (!accounts.findAccount(refreshToken)) limits.limitAccounts(request.address)
  return sessionResponse(request, accounts.resumeSession(refreshToken))
}

export const authRoutes: Route[] = [
  ...signInRoutes,
  ...localProviderRoutes,
  {
    method: 'POST',
    path: '/auth/anonymous',
    handle: (request, services) => {
      assertNotCrossSite(request)
      const { known } = request.readJson(anonymousRequestSchema)
      // Browsers send this header only over HTTPS, so a request without it is accepted.
      const isSameOrigin = (request.headers.get('sec-fetch-site') ?? 'same-origin') === 'same-origin'
      const refreshToken = known && isSameOrigin ? refreshTokenFromCookie(request) : undefined
      return respondWithSession(refreshToken ?? randomSecret(), request, services)
    },
  },
  {
    method: 'POST',
    path: '/auth/refresh',
    handle: (request, services) => {
      assertNotCrossSite(request)
      return respondWithSession(request.readJson(refreshRequestSchema).refresh_token, request, services)
    },
  },
  {
    method: 'DELETE',
    path: '/auth/account',
    handle: async (request, { accounts, photos, push }) => {
      const account = accounts.authenticate(request.headers.get('authorization'))
      accounts.delete(account)
      await photos.removeUnreferenced()
      push.closeStreamsOf(account)
      return new Response(null, { status: 204 })
    },
  },
]
