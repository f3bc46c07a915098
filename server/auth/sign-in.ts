import { inspect } from 'node:util'
import * as oauth from 'oauth4webapi'
import * as v from 'valibot'
import { HttpError } from '../http/errors'
import type { HttpRequest } from '../http/request'
import type { Route } from '../http/router'
import { languageOf } from '../language'
import type { Services } from '../services'
import { html } from '../topics/pages/html'
import { pageResponse } from '../topics/pages/layout'
import { siteTexts } from '../topics/pages/texts'
import { sha256, randomSecret } from './secrets'
import { type Identity, isProvider, type ProviderName } from './identity'
import { Provider } from './providers'

/** How long the user may take to sign in. */
const signInTtlMs = 15 * 60_000

/**
 * A sign-in that was started but not completed. The server finds it again by the parameter `state`, which the
 * provider sends back.
 */
interface PendingSignIn {
  readonly provider: ProviderName
  /** PKCE challenge of the app. Only the app that knows its verifier gets the session. */
  readonly challenge: string
  /** PKCE verifier of the request to the provider. */
  readonly verifier: string
  readonly in_window: number
  readonly started_at: number
}

/**
 * Challenges and verifiers are 32 bytes in Base64url. An app without a pending sign-in has no verifier, so
 * nobody can make it sign in to another account with a link.
 */
const secretSchema = v.pipe(v.string(), v.regex(/^[\w-]{43}$/))
const codeRequestSchema = v.object({ code: v.string(), verifier: secretSchema })

/**
 * Routes for signing in with a provider:
 * 1. The app opens `start` with a challenge.
 * 2. The provider sends the user back to `callback`, whose page passes a code to the app.
 * 3. The app exchanges the code and the verifier of its challenge for a session.
 */
export const signInRoutes: Route[] = [
  {
    path: '/auth/:provider/start',
    handle: async (request, services, { provider: name }) => {
      const { searchParams, origin } = new URL(request.url)
      const challenge = v.safeParse(secretSchema, searchParams.get('challenge'))
      if (!isProvider(name) || !challenge.success)
        throw new HttpError(400, 'BAD_USER_INPUT', 'This sign-in request is invalid')
      const { db, now } = services
      services.limits.limitSignIns(request.address)
      const [state, verifier] = [oauth.generateRandomState(), oauth.generateRandomCodeVerifier()]
      const isInWindow = searchParams.has('window')
      let authorizationUrl: string
      try {
        authorizationUrl = await new Provider(services, name, origin).authorizationUrl(state, verifier)
      } catch (error) {
        return errorPage(request, services, error, isInWindow)
      }
      const nowMs = now().getTime()
      db.run('delete from sign_ins where started_at < ?', nowMs - signInTtlMs)
      db.run(
        `insert into sign_ins (state, provider, challenge, verifier, in_window, started_at)
         values (?, ?, ?, ?, ?, ?)`,
        state,
        name,
        challenge.output,
        verifier,
        isInWindow,
        nowMs,
      )
      const url = new URL(authorizationUrl)
      const language = searchParams.get('lang')
      // Passes the app's language to our own consent page. Other providers name this parameter differently.
      if (language && url.origin === origin) url.searchParams.set('lang', language)
      return new Response(null, { status: 303, headers: { Location: url.href } })
    },
  },
  {
    path: '/auth/:provider/callback',
    handle: async (request, services, { provider: name }) => {
      const url = new URL(request.url)
      const state = url.searchParams.get('state') ?? ''
      const { db, now } = services
      const pending = db.get<PendingSignIn>('select * from sign_ins where state = ?', state)
      db.run('delete from sign_ins where state = ?', state)
      if (!pending || pending.provider !== name || pending.started_at < now().getTime() - signInTtlMs)
        return resultPage(request, services, { error: 'expired' }, false)
      const isInWindow = !!pending.in_window
      if (url.searchParams.get('error') === 'access_denied')
        return resultPage(request, services, { error: 'cancelled' }, isInWindow)
      try {
        const provider = new Provider(services, pending.provider, url.origin)
        const identity = await provider.identify(url, state, pending.verifier)
        return resultPage(request, services, { code: saveCode(services, pending, identity) }, isInWindow)
      } catch (error) {
        return errorPage(request, services, error, isInWindow)
      }
    },
  },
  {
    method: 'POST',
    path: '/auth/sign-in',
    handle: (request, services) => {
      const { accounts, db, now } = services
      const account = accounts.authenticate(request.headers.get('authorization'))
      const { code, verifier } = request.readJson(codeRequestSchema)
      const savedCode = db.get<Identity & { challenge: string; made_at: number }>(
        'select * from sign_in_codes where hash = ?',
        sha256(code),
      )
      db.run('delete from sign_in_codes where hash = ?', sha256(code))
      if (
        !savedCode ||
        savedCode.challenge !== sha256(verifier) ||
        savedCode.made_at < now().getTime() - signInTtlMs
      )
        throw new HttpError(400, 'BAD_USER_INPUT', 'This sign-in code is invalid or has expired')
      const { provider, email } = savedCode
      return Response.json({ ...accounts.signIn(savedCode, account), provider, email })
    },
  },
]

function errorPage(
  request: HttpRequest,
  services: Services,
  error: unknown,
  isInWindow: boolean,
): Promise<Response> {
  // `depth: 0` leaves out nested objects, which may contain the provider's response, including tokens.
  console.error('Signing in has failed:', inspect(error, { depth: 0 }))
  return resultPage(request, services, { error: 'failed' }, isInWindow)
}

function saveCode({ db, now }: Services, { challenge }: PendingSignIn, identity: Identity): string {
  const code = randomSecret()
  const nowMs = now().getTime()
  db.run('delete from sign_in_codes where made_at < ?', nowMs - signInTtlMs)
  db.run(
    `insert into sign_in_codes (hash, challenge, provider, subject, email, made_at)
     values (?, ?, ?, ?, ?, ?)`,
    sha256(code),
    challenge,
    identity.provider,
    identity.subject,
    identity.email,
    nowMs,
  )
  return code
}

/**
 * The last page of signing in. Its script `signed-in.js` passes the result to the app. It then closes the
 * window, or returns to the app if there is no separate window.
 */
function resultPage(
  request: HttpRequest,
  services: Services,
  result: { readonly code: string } | { readonly error: 'cancelled' | 'expired' | 'failed' },
  isInWindow: boolean,
): Promise<Response> {
  const language = languageOf(request)
  const texts = siteTexts[language]
  const content = html`<a
      class="button"
      href="/"
      data-answer="${JSON.stringify(result)}"
      data-window="${isInWindow && 'own'}"
      >${texts.openApp}</a
    >
    <script src="/site/signed-in.js"></script>`
  const hasFailed = 'error' in result && result.error !== 'cancelled'
  return pageResponse(
    request,
    services,
    language,
    {
      title: hasFailed ? texts.signIn.failed : texts.signIn.done,
      lead: hasFailed ? texts.signIn.failedLead : texts.signIn.doneLead,
      content,
      hidesNavigation: true,
    },
    hasFailed ? 400 : 200,
  )
}
