import { inspect } from 'node:util'
import * as oauth from 'oauth4webapi'
import * as v from 'valibot'
import { HttpError } from '../http/errors'
import type { Incoming } from '../http/incoming'
import type { Route } from '../http/router'
import { languageOf } from '../language'
import type { Services } from '../services'
import { html } from '../topics/pages/html'
import { answerPage } from '../topics/pages/layout'
import { siteTexts } from '../topics/pages/texts'
import { hash, newCode } from './codes'
import { type Identity, isProvider, type ProviderName } from './identity'
import { Provider } from './providers'

/** In milliseconds: how long somebody may take over it. */
const lifetime = 15 * 60_000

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

const challengeShape = v.pipe(v.string(), v.regex(/^[\w-]{43}$/))
const codeRequest = v.object({ code: v.string(), verifier: v.string() })

/**
 * The app opens `start` with a challenge, the provider sends the user back to `callback`, whose page leaves a code in
 * this browser; with that and the challenge's verifier the app gets its session.
 */
export const signInRoutes: Route[] = [
  {
    path: '/auth/:provider/start',
    answer: async (request, services, { provider: name }) => {
      const { searchParams, origin } = new URL(request.url)
      const challenge = v.safeParse(challengeShape, searchParams.get('challenge'))
      if (!isProvider(name) || !challenge.success)
        throw new HttpError(400, 'BAD_USER_INPUT', 'This is no request to sign in')
      const { db, now } = services
      services.limits.newSignIn(request.address)
      const [state, verifier] = [oauth.generateRandomState(), oauth.generateRandomCodeVerifier()]
      const isInWindow = searchParams.has('window')
      let address: string
      try {
        address = await new Provider(services, name, origin).consentAddress(state, verifier)
      } catch (error) {
        return fail(request, services, error, isInWindow)
      }
      const time = now().getTime()
      db.run('delete from sign_ins where started_at < ?', time - lifetime)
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
    answer: async (request, services, { provider: name }) => {
      const url = new URL(request.url)
      const state = url.searchParams.get('state') ?? ''
      const { db, now } = services
      const started = db.get<SignIn>('select * from sign_ins where state = ?', state)
      db.run('delete from sign_ins where state = ?', state)
      if (!started || started.provider !== name || started.started_at < now().getTime() - lifetime)
        return handOver(request, services, { error: 'expired' }, false)
      const isInWindow = !!started.in_window
      if (url.searchParams.get('error') === 'access_denied')
        return handOver(request, services, { error: 'cancelled' }, isInWindow)
      try {
        const provider = new Provider(services, started.provider, url.origin)
        const identity = await provider.identify(url, state, started.verifier)
        return handOver(request, services, { code: keepCode(services, started, identity) }, isInWindow)
      } catch (error) {
        return fail(request, services, error, isInWindow)
      }
    },
  },
  {
    method: 'POST',
    path: '/auth/sign-in',
    answer: (request, services) => {
      const { accounts, db, now } = services
      const account = accounts.check(request.headers.get('authorization'))
      const { code, verifier } = request.readJson(codeRequest)
      const found = db.get<Identity & { challenge: string; made_at: number }>(
        'select * from sign_in_codes where hash = ?',
        hash(code),
      )
      db.run('delete from sign_in_codes where hash = ?', hash(code))
      if (!found || found.challenge !== hash(verifier) || found.made_at < now().getTime() - lifetime)
        throw new HttpError(400, 'BAD_USER_INPUT', 'This code signs nobody in')
      const { provider, email } = found
      return Response.json({ ...accounts.signIn(found, account), provider, email })
    },
  },
]

function fail(request: Incoming, services: Services, error: unknown, isInWindow: boolean): Promise<Response> {
  // What lies deeper may hold what the provider sent, tokens among it.
  console.error('Nobody could be signed in:', inspect(error, { depth: 0 }))
  return handOver(request, services, { error: 'failed' }, isInWindow)
}

function keepCode({ db, now }: Services, { challenge }: SignIn, identity: Identity): string {
  const code = newCode()
  const time = now().getTime()
  db.run('delete from sign_in_codes where made_at < ?', time - lifetime)
  db.run(
    `insert into sign_in_codes (hash, challenge, provider, subject, email, made_at)
     values (?, ?, ?, ?, ?, ?)`,
    hash(code),
    challenge,
    identity.provider,
    identity.subject,
    identity.email,
    time,
  )
  return code
}

/** `site/signed-in.js` gives the answer to the app and closes the window, or goes back to the app in it. */
function handOver(
  request: Incoming,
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
  return answerPage(
    request,
    services,
    language,
    {
      title: hasFailed ? texts.signIn.failed : texts.signIn.done,
      lead: hasFailed ? texts.signIn.failedLead : texts.signIn.doneLead,
      content,
      isBare: true,
    },
    hasFailed ? 400 : 200,
  )
}
