import { randomBytes, randomUUID, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import * as v from 'valibot'
import { HttpError } from '../http/errors'
import type { HttpRequest } from '../http/request'
import type { Route } from '../http/router'
import { languageOf, translate, type LanguageCode } from '../language'
import { Queue } from '../queue'
import type { Services } from '../services'
import { html } from '../topics/pages/html'
import { pageResponse, type Page } from '../topics/pages/layout'
import { siteTexts } from '../topics/pages/texts'
import { sha256, randomSecret } from './secrets'
import { isProvider, type ProviderConfig, type ProviderName } from './identity'

/**
 * Returns a local replacement for a provider that is missing in the settings. Like a real provider, it has a
 * consent page and exchanges codes with PKCE. Its users sign in with an e-mail address and a password. Its
 * paths and tables are marked with "played".
 */
export function localProvider(services: Services, provider: ProviderName, origin: string): ProviderConfig {
  const base = `${origin}/auth/played/${provider}`
  return {
    authorize: base,
    token: `${base}/token`,
    user: `${base}/user`,
    client_id: 'stavlin',
    client_secret: 'none',
    fetch: async (url, request) => {
      const { pathname } = new URL(String(url))
      const providerRequest = new Request(String(url), request as RequestInit)
      return pathname.endsWith('/token')
        ? exchangeCode(services, providerRequest)
        : userInfo(services, providerRequest)
    },
  }
}

/**
 * Limits how many passwords are hashed at the same time. Each takes as long as processing a photo, and
 * occupies one of the threads that also read files.
 */
const passwordQueue = new Queue(1)
const codeTtlMs = 60_000

const authorizationRequestSchema = v.object({
  client_id: v.literal('stavlin'),
  response_type: v.literal('code'),
  redirect_uri: v.string(),
  state: v.string(),
  code_challenge: v.pipe(v.string(), v.length(43)),
  code_challenge_method: v.literal('S256'),
})

const signInFormSchema = v.object({
  email: v.pipe(v.string(), v.trim(), v.email(), v.maxLength(200)),
  password: v.pipe(v.string(), v.minLength(8), v.maxLength(200)),
})

export const localProviderRoutes: Route[] = [
  {
    path: '/auth/played/:provider',
    handle: (request, services, { provider }) => {
      parseAuthorizationRequest(request, provider)
      return consentPage(request, services, provider as ProviderName)
    },
  },
  {
    method: 'POST',
    path: '/auth/played/:provider',
    handle: async (request, services, { provider }) => {
      const { redirect_uri, state, code_challenge } = parseAuthorizationRequest(request, provider)
      const callbackUrl = new URL(redirect_uri)
      callbackUrl.searchParams.set('state', state)
      const form = request.readForm().texts
      services.limits.limitSignIns(request.address, form.email?.trim().toLowerCase().slice(0, 200))
      if ('no' in form) {
        callbackUrl.searchParams.set('error', 'access_denied')
        return redirect(callbackUrl)
      }
      const parsedForm = v.safeParse(signInFormSchema, form)
      const subject =
        parsedForm.success &&
        (await passwordQueue.run({ address: request.address, account: '' }, () =>
          findOrCreatePerson(services, provider as ProviderName, parsedForm.output),
        ))
      if (!subject) return consentPage(request, services, provider as ProviderName, form.email ?? '')
      const code = randomSecret()
      services.db.run(
        'insert into played_codes (hash, subject, challenge, redirect_uri, made_at) values (?, ?, ?, ?, ?)',
        sha256(code),
        subject,
        code_challenge,
        redirect_uri,
        services.now().getTime(),
      )
      callbackUrl.searchParams.set('code', code)
      return redirect(callbackUrl)
    },
  },
]

/**
 * Parses the request for an authorization code. Throws if the code would be sent to any address except this
 * server's callback.
 */
function parseAuthorizationRequest(request: HttpRequest, provider: string | undefined) {
  const url = new URL(request.url)
  const parsed = v.safeParse(authorizationRequestSchema, Object.fromEntries(url.searchParams))
  if (!isProvider(provider)) throw new HttpError(404, 'NOT_FOUND', 'There is no such provider')
  if (!parsed.success || parsed.output.redirect_uri !== `${url.origin}/auth/${provider}/callback`)
    throw new HttpError(400, 'BAD_USER_INPUT', 'This sign-in request is invalid')
  return parsed.output
}

const providerLabels = { google: 'Google', facebook: 'Facebook' } as const

/** `rejectedEmail`: the e-mail address that was entered with a wrong password. */
function consentPage(
  request: HttpRequest,
  services: Services,
  provider: ProviderName,
  rejectedEmail?: string,
): Promise<Response> {
  const language: LanguageCode = languageOf(request)
  const texts = siteTexts[language].signIn
  const content = html`<form method="post">
    ${rejectedEmail !== undefined && html`<p class="note" role="alert">${texts.wrong}</p>`}
    <label>
      <span>${texts.email}</span>
      <input name="email" type="email" autocomplete="username" required value="${rejectedEmail ?? ''}" />
    </label>
    <label>
      <span>${texts.password}</span>
      <input
        name="password"
        type="password"
        autocomplete="current-password"
        minlength="8"
        maxlength="200"
        required
      />
    </label>
    <button class="button">${texts.agree}</button>
    <button class="button quiet" name="no" formnovalidate>${translate('Cancel', language)}</button>
  </form>`
  const page: Page = {
    title: texts.title,
    lead: texts.lead(providerLabels[provider]),
    model: 'palace-guard',
    content,
    hidesNavigation: true,
  }
  return pageResponse(request, services, language, page, rejectedEmail === undefined ? 200 : 422)
}

/**
 * Returns the id of the person with this e-mail address, who is saved at the first sign-in. Returns undefined
 * if the password is wrong. The buttons of all providers open the same form, so they lead to the same person.
 */
async function findOrCreatePerson(
  { db }: Services,
  provider: ProviderName,
  { email, password }: v.InferOutput<typeof signInFormSchema>,
): Promise<string | undefined> {
  const readPerson = () =>
    db.get<{ provider: ProviderName; subject: string; salt: string; password_hash: string }>(
      'select * from played_people where email = ? order by provider = ? desc limit 1',
      email,
      provider,
    )
  const knownPerson = readPerson()
  const salt = knownPerson?.salt ?? randomBytes(16).toString('base64url')
  const passwordHash = (await promisify(scrypt)(password, salt, 32)) as Buffer
  // The operator resets a forgotten password by emptying its hash. The next password that the user enters is
  // then saved.
  const resetPasswords = db.run(
    "update played_people set salt = ?, password_hash = ? where email = ? and password_hash = ''",
    salt,
    passwordHash.toString('base64url'),
    email,
  )
  // Signs out all phones, because e-mail addresses aren't verified: another person may have used this one.
  if (resetPasswords > 0)
    db.run(
      `delete from accounts where user_id in (
         select user_id from identities join played_people using (provider, subject) where email = ?)`,
      email,
    )
  db.run(
    `insert or ignore into played_people (provider, email, subject, salt, password_hash)
     values (?, ?, ?, ?, ?)`,
    knownPerson?.provider ?? provider,
    email,
    randomUUID(),
    salt,
    passwordHash.toString('base64url'),
  )
  const person = readPerson()!
  return timingSafeEqual(passwordHash, Buffer.from(person.password_hash, 'base64url'))
    ? person.subject
    : undefined
}

async function exchangeCode({ db, now }: Services, request: Request): Promise<Response> {
  const form = new URLSearchParams(await request.text())
  const codeHash = sha256(form.get('code') ?? '')
  const grant = db.get<{ subject: string; challenge: string; redirect_uri: string; made_at: number }>(
    'select subject, challenge, redirect_uri, made_at from played_codes where hash = ?',
    codeHash,
  )
  db.run('delete from played_codes where hash = ? or made_at < ?', codeHash, now().getTime() - codeTtlMs)
  const isValid =
    grant &&
    grant.made_at >= now().getTime() - codeTtlMs &&
    grant.redirect_uri === form.get('redirect_uri') &&
    grant.challenge === sha256(form.get('code_verifier') ?? '')
  if (!isValid) return Response.json({ error: 'invalid_grant' }, { status: 400 })
  // The person's id can serve as the token, because this response never leaves the process.
  return Response.json({ access_token: grant.subject, token_type: 'bearer' })
}

function userInfo({ db }: Services, request: Request): Response {
  const subject = request.headers.get('authorization')?.replace(/^Bearer /i, '') ?? ''
  const person = db.get<{ email: string; local_provider: ProviderName }>(
    'select email, provider local_provider from played_people where subject = ?',
    subject,
  )
  return person
    ? Response.json({ sub: subject, ...person })
    : Response.json({ error: 'invalid_token' }, { status: 401 })
}

function redirect(to: URL): Response {
  return new Response(null, { status: 303, headers: { Location: to.href } })
}
