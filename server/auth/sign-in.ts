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

/** In milliseconds: how long somebody may take over it. */
const ttlMs = 15 * 60_000

/** A signing in that is on its way, by the state that goes to the provider and back. */
interface SignIn {
  readonly provider: ProviderName
  /** Of the app: only who knows its verifier gets the session. */
  readonly challenge: string
  /** Of the request to the provider. */
  readonly verifier: string
  readonly in_window: number
  readonly started_at: number
}

const challengeSchema = v.pipe(v.string(), v.regex(/^[\w-]{43}$/))
const codeRequest = v.object({ code: v.string(), verifier: v.string() })

/**
 * The app opens `start` with a challenge, the provider sends the user back to `callback`, whose page leaves a code in
 * this browser; with that and the challenge's verifier the app gets its session.
 */
export const signInRoutes: Route[] = [
  {
    path: '/auth/:provider/start',
    handle: async (request, services, { provider: name }) => {
      const { searchParams, origin } = new URL(request.url)
      const challenge = v.safeParse(challengeSchema, searchParams.get('challenge'))
      if (!isProvider(name) || !challenge.success)
        throw new HttpError(400, 'BAD_USER_INPUT', 'This is no request to sign in')
      const { db, now } = services
      services.limits.limitSignIns(request.address)
      const [state, verifier] = [oauth.generateRandomState(), oauth.generateRandomCodeVerifier()]
      const isInWindow = searchParams.has('window')
      let address: string
      try {
        address = await new Provider(services, name, origin).authorizationUrl(state, verifier)
      } catch (error) {
        return fail(request, services, error, isInWindow)
      }
      const time = now().getTime()
      db.run('delete from sign_ins where started_at < ?', time - ttlMs)
      db.run(
        `insert into sign_ins (state, provider, challenge, verifier, in_window, started_at)
         values (?, ?, ?, ?, ?, ?)`,
        state,
        name,
        challenge.output,
        verifier,
        isInWindow,
        time,
      )
      const url = new URL(address)
      const language = searchParams.get('lang')
      // Our own page speaks the app's language, too; others have a parameter of their own for it.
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
      const started = db.get<SignIn>('select * from sign_ins where state = ?', state)
      db.run('delete from sign_ins where state = ?', state)
      if (!started || started.provider !== name || started.started_at < now().getTime() - ttlMs)
        return resultPage(request, services, { error: 'expired' }, false)
      const isInWindow = !!started.in_window
      if (url.searchParams.get('error') === 'access_denied')
        return resultPage(request, services, { error: 'cancelled' }, isInWindow)
      try {
        const provider = new Provider(services, started.provider, url.origin)
        const identity = await provider.identify(url, state, started.verifier)
        return resultPage(request, services, { code: keepCode(services, started, identity) }, isInWindow)
      } catch (error) {
        return fail(request, services, error, isInWindow)
      }
    },
  },
  {
    method: 'POST',
    path: '/auth/sign-in',
    handle: (request, services) => {
      const { accounts, db, now } = services
      const account = accounts.authenticate(request.headers.get('authorization'))
      const { code, verifier } = request.readJson(codeRequest)
      const found = db.get<Identity & { challenge: string; made_at: number }>(
        'select * from sign_in_codes where hash = ?',
        sha256(code),
      )
      db.run('delete from sign_in_codes where hash = ?', sha256(code))
      if (!found || found.challenge !== sha256(verifier) || found.made_at < now().getTime() - ttlMs)
        throw new HttpError(400, 'BAD_USER_INPUT', 'This code signs nobody in')
      const { provider, email } = found
      return Response.json({ ...accounts.signIn(found, account), provider, email })
    },
  },
]

function fail(
  request: HttpRequest,
  services: Services,
  error: unknown,
  isInWindow: boolean,
): Promise<Response> {
  // What lies deeper may hold what the provider sent, tokens among it.
  console.error('Nobody could be signed in:', inspect(error, { depth: 0 }))
  return resultPage(request, services, { error: 'failed' }, isInWindow)
}

function keepCode({ db, now }: Services, { challenge }: SignIn, identity: Identity): string {
  const code = randomSecret()
  const time = now().getTime()
  db.run('delete from sign_in_codes where made_at < ?', time - ttlMs)
  db.run(
    `insert into sign_in_codes (hash, challenge, provider, subject, email, made_at)
     values (?, ?, ?, ?, ?, ?)`,
    sha256(code),
    challenge,
    identity.provider,
    identity.subject,
    identity.email,
    time,
  )
  return code
}

/** `site/signed-in.js` gives the answer to the app and closes the window, or goes back to the app in it. */
function resultPage(
  request: HttpRequest,
  services: Services,
  answer: { readonly code: string } | { readonly error: 'cancelled' | 'expired' | 'failed' },
  isInWindow: boolean,
): Promise<Response> {
  const language = languageOf(request)
  const texts = siteTexts[language]
  const content = html`<a
      class="button"
      href="/"
      data-answer="${JSON.stringify(answer)}"
      data-window="${isInWindow && 'own'}"
      >${texts.openApp}</a
    >
    <script src="/site/signed-in.js"></script>`
  const hasFailed = 'error' in answer && answer.error !== 'cancelled'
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
