import { createHash } from 'node:crypto'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join } from 'node:path'
import { format } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import {
  DeleteAccount,
  GetOrCreateUserProfile,
  MergeProfiles,
} from '../../src/core/session/operations.generated'
import { Session } from '../../src/core/session/session'
import { memoryStorage, Preferences } from '../../src/core/storage/preferences'
import { TestClient, startTestServer, type TestServer } from '../testing/test-server'

const verifier = 'v'.repeat(43)
const challengeOf = (secret: string) => createHash('sha256').update(secret).digest('base64url')

let server: TestServer
let clockOffsetMs = 0
beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(Date.now() + clockOffsetMs) })
})
afterAll(() => server.close())

const send = (url: string, form?: Record<string, string>) =>
  fetch(url, {
    redirect: 'manual',
    ...(form && { method: 'POST', body: new URLSearchParams(form) }),
  })
const startSignIn = async (provider = 'google', secret = verifier) =>
  (await send(`${server.url}/auth/${provider}/start?challenge=${challengeOf(secret)}`)).headers.get(
    'location',
  )!

const anna = { email: 'anna@example.org', password: 'brick by brick' }

/** Returns the result that the last page of signing in passes to the app. */
async function readResult(callback: string): Promise<{ code?: string; error?: string }> {
  const page = await (await send(callback)).text()
  return JSON.parse(/data-answer="([^"]*)"/.exec(page)![1]!.replaceAll('&quot;', '"')) as { code?: string }
}

async function codeFor(person = anna, secret = verifier, provider = 'google'): Promise<string> {
  const redirect = await send(await startSignIn(provider, secret), person)
  return (await readResult(redirect.headers.get('location')!)).code!
}

function redeemCode(client: TestClient, code: string, codeVerifier = verifier): Promise<Response> {
  return fetch(`${server.url}/auth/sign-in`, {
    method: 'POST',
    headers: { authorization: `Bearer ${client.token}` },
    body: JSON.stringify({ code, verifier: codeVerifier }),
  })
}

async function signInClient(client: TestClient, person = anna, provider = 'google'): Promise<TestClient> {
  const code = await codeFor(person, verifier, provider)
  const { token } = (await (await redeemCode(client, code)).json()) as { token: string }
  return new TestClient(server.url, token)
}

async function userOf(client: TestClient) {
  const response = await client.request(GetOrCreateUserProfile, { recreateAvatar: false })
  return response.get_or_create_user!.user!
}

test('a user who signs in keeps their data, and finds it on another device', async () => {
  const phone = await server.signIn()
  const before = await userOf(phone)
  expect(before.is_anonymous).toBe(true)
  const first = await signInClient(phone)
  expect(await userOf(first)).toMatchObject({ id: before.id, is_anonymous: false })

  const tablet = await server.signIn()
  const guest = await userOf(tablet)
  const second = await signInClient(tablet)
  expect((await userOf(second)).id).toBe(before.id)
  expect((await userOf(tablet)).id).toBe(guest.id)

  // The tablet's old token now leads to the same user too. The app still uses it if the response to
  // `MergeProfiles` is lost.
  await second.request(MergeProfiles, { sourceToken: tablet.token, targetToken: second.token })
  expect((await userOf(tablet)).id).toBe(before.id)

  // Signing out on the tablet deletes both of its accounts, `second` and `tablet`. The user stays, and is
  // still signed in on the phone.
  const headers = { authorization: `Bearer ${second.token}` }
  await fetch(`${server.url}/auth/account`, { method: 'DELETE', headers })
  for (const signedOut of [second, tablet]) await expect(userOf(signedOut)).rejects.toThrow('UNRECOGNIZED')
  expect((await userOf(first)).id).toBe(before.id)

  // Another person who signs in on the same phone gets another user.
  const ben = await signInClient(first, { email: 'ben@example.org', password: 'another brick' })
  expect((await userOf(ben)).id).not.toBe(before.id)
})

/** A browser with cookies and with the stored session of the app. `clearStorage` deletes only the session. */
function createBrowser() {
  const cookies = new Map<string, string>()
  const browserFetch: typeof fetch = async (address, options) => {
    const cookie = [...cookies].map((pair) => pair.join('=')).join('; ')
    const response = await fetch(address, { ...options, headers: { ...options?.headers, cookie } })
    for (const setCookie of response.headers.getSetCookie()) {
      const [, name, value] = /(.*?)=(.*?);/.exec(setCookie)!
      cookies.set(name!, value!)
    }
    return response
  }
  let preferences = new Preferences(memoryStorage())
  return {
    clearStorage: () => void (preferences = new Preferences(memoryStorage())),
    async openApp({ url }: TestServer = server) {
      const session = new Session(url, preferences, browserFetch)
      const request = (token: string) => new TestClient(url, token).sendQuery('{ user { id } }')
      const { data } = await session.withToken(request, ({ errors }) => !!errors)
      return { session, user: (data as { user: { id: string } }).user.id }
    },
  }
}

async function signInAs(email: string, session: Session): Promise<void> {
  await session.signIn(await codeFor({ email, password: 'bricks at home' }), verifier)
  await session.completeSignIn(async (sourceToken, targetToken) => {
    await new TestClient(server.url, sourceToken).request(MergeProfiles, { sourceToken, targetToken })
  })
}

test('a phone finds its user again after the server has run with another data folder', async () => {
  const otherServer = await startTestServer()
  const { openApp, clearStorage } = createBrowser()
  const { session, user } = await openApp()
  expect((await openApp(otherServer)).user).not.toBe(user)
  expect((await openApp()).user).toBe(user)

  await signInAs('uma@example.org', session)
  expect((await openApp(otherServer)).session.provider).toBeUndefined()
  expect(await openApp()).toMatchObject({ user, session: { provider: 'google' } })

  // The phone finds its user again even if its storage is cleared while the other server is running.
  clearStorage()
  expect((await openApp(otherServer)).user).not.toBe(user)
  clearStorage()
  expect(await openApp()).toMatchObject({ user, session: { provider: 'google' } })
  await otherServer.close()
})

test('a phone whose browser storage was cleared finds its user again, unless the user has signed out', async () => {
  const { openApp, clearStorage } = createBrowser()
  // Opens the app in two windows at the same time.
  const [{ user }, other] = await Promise.all([openApp(), openApp()])
  expect(other.user).toBe(user)
  clearStorage()
  const { session, user: userAfterLoss } = await openApp()
  expect(userAfterLoss).toBe(user)

  const before = await session.withToken(async (token) => new TestClient(server.url, token))
  await signInAs('ole@example.org', session)
  clearStorage()
  const returning = await openApp()
  expect(returning).toMatchObject({ user, session: { provider: 'google' } })

  // Signs out after two hours, when the app's token has expired.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 3_600_000 })
  await returning.session.switchToAnonymous()
  vi.useRealTimers()
  const afterSignOut = await openApp()
  expect(afterSignOut.user).not.toBe(user)
  clearStorage()
  expect((await openApp()).user).toBe(afterSignOut.user)
  await expect.poll(() => userOf(before).catch(String)).toContain('UNRECOGNIZED')
})

test('only the app itself can restore an account from the cookie, which does not count as a new account', async () => {
  const requestAnonymous = async (body?: object, headers: Record<string, string> = {}) => {
    const options = { method: 'POST', headers, body: body && JSON.stringify(body) }
    const response = await fetch(`${server.url}/auth/anonymous`, options)
    const cookie = response.headers
      .getSetCookie()
      .map((each) => each.split(';')[0])
      .join('; ')
    const { uid } = (await response.json()) as { uid?: string }
    return { uid, cookie }
  }
  const { uid, cookie } = await requestAnonymous()
  const known = { known: true }
  // None of these requests may restore the account: the first comes from an old version of the app after
  // signing out, the second from another site on the same computer, and the others have guessed cookies.
  for (const [requestBody, headers] of [
    [{}, { cookie }],
    [known, { cookie, 'sec-fetch-site': 'same-site' }],
    [known, { cookie: 'phone=guess' }],
    [known, { cookie: cookie.replace('phone', 'session') }],
  ] as const)
    expect((await requestAnonymous(requestBody, headers)).uid).not.toBe(uid)

  const limits = join(server.dataFolder, 'config/limits.json')
  mkdirSync(dirname(limits), { recursive: true })
  writeFileSync(limits, '{"accounts":0}')
  expect((await requestAnonymous(known)).uid).toBeUndefined()
  const fromApp: Record<string, string>[] = [{ cookie }, { cookie, 'sec-fetch-site': 'same-origin' }]
  for (const headers of fromApp) expect(await requestAnonymous(known, headers)).toEqual({ uid, cookie })
  rmSync(limits)
})

test('a sign-in code works only once, in time, and for the app that has requested it', async () => {
  const client = await server.signIn()
  const code = await codeFor()
  expect((await redeemCode(client, code, 'w'.repeat(43))).status).toBe(400)
  // An app that has requested none must not accept the code of another user, who may send it with a link.
  expect((await redeemCode(client, await codeFor(anna, ''), '')).status).toBe(400)
  expect((await redeemCode(client, code)).status).toBe(400)
  const expiredCode = await codeFor()
  clockOffsetMs += 16 * 60_000
  expect((await redeemCode(client, expiredCode)).status).toBe(400)

  const wrongPassword = await send(await startSignIn(), { ...anna, password: 'not the same' })
  expect([wrongPassword.status, wrongPassword.headers.get('location')]).toEqual([422, null])
  const cancelled = await send(await startSignIn(), { no: '' })
  expect(await readResult(cancelled.headers.get('location')!)).toEqual({ error: 'cancelled' })

  const callbackUrl = (await send(await startSignIn(), anna)).headers.get('location')!
  expect(await readResult(callbackUrl)).toHaveProperty('code')
  expect(await readResult(callbackUrl)).toEqual({ error: 'expired' })

  // The code is only sent to the callback address of this server.
  const foreignRedirect = new URL(await startSignIn())
  foreignRedirect.searchParams.set('redirect_uri', 'https://example.org/')
  expect((await send(foreignRedirect.href, anna)).status).toBe(400)
})

test('the pages of signing in have no header and footer, whose links would lead away', async () => {
  const consentPage = await (await send(await startSignIn())).text()
  expect(consentPage).toContain('type="password"')
  const callbackUrl = (await send(await startSignIn(), anna)).headers.get('location')!
  const resultPage = await (await send(callbackUrl)).text()
  for (const page of [consentPage, resultPage]) expect(page).not.toMatch(/<(header|footer)/)
})

test('the operator can reset a forgotten password, and the next one that is entered counts', async () => {
  const tim = { email: 'tim@example.org', password: 'my first bricks' }
  const otherPhone = await signInClient(await server.signIn(), tim)
  const { id } = await userOf(otherPhone)
  server.services.db.run("update played_people set password_hash = '' where email = ?", tim.email)
  const withNewPassword = { ...tim, password: 'my next bricks' }
  const phone = await signInClient(await server.signIn(), withNewPassword)
  expect((await userOf(phone)).id).toBe(id)
  expect((await send(await startSignIn(), tim)).status).toBe(422)
  // Somebody who knew the old password must not stay signed in.
  await expect(userOf(otherPhone)).rejects.toThrow('UNRECOGNIZED_USER_IDENTIFIER')
  await signInClient(await server.signIn(), withNewPassword)
  expect((await userOf(phone)).id).toBe(id)
})

test('nobody can try hundreds of passwords per hour', async () => {
  const zoe = { email: 'zoe@example.org', password: 'bricks at night' }
  const consentUrl = await startSignIn()
  expect((await send(consentUrl, zoe)).status).toBe(303)
  const hourMs = 3_600_000
  const waitForNextHour = () => (clockOffsetMs += hourMs - ((Date.now() + clockOffsetMs) % hourMs))
  waitForNextHour()
  for (let minute = 0; minute < 3; minute++) {
    for (let guess = 0; guess < 40; guess++) await send(consentUrl, { ...zoe, password: 'short' })
    clockOffsetMs += 60_000
  }
  expect((await send(consentUrl, zoe)).status).toBe(429)
  waitForNextHour()
  expect((await send(consentUrl, zoe)).status).toBe(303)
})

test('an e-mail address leads to the same user, whichever sign-in button was tapped', async () => {
  const mia = { email: 'mia@example.org', password: 'bricks for two' }
  const { id } = await userOf(await signInClient(await server.signIn(), mia, 'google'))
  expect((await userOf(await signInClient(await server.signIn(), mia, 'facebook'))).id).toBe(id)
  expect((await send(await startSignIn('facebook'), { ...mia, password: 'not the same' })).status).toBe(422)
})

test('deleting an account deletes its e-mail address', async () => {
  const eve = { email: 'eve@example.org', password: 'all of my bricks' }
  const before = await signInClient(await server.signIn(), eve)
  const { id } = await userOf(before)
  const countEmails = () =>
    server.services.db.all('select 1 from played_people where email = ?', eve.email).length
  expect(countEmails()).toBe(1)
  await before.request(DeleteAccount, {})
  expect(countEmails()).toBe(0)
  const after = await signInClient(await server.signIn(), { ...eve, password: 'other bricks' })
  expect((await userOf(after)).id).not.toBe(id)
})

test('a provider from the settings replaces the local one', async () => {
  const providerRequests: string[] = []
  const provider = createServer((request, response) => {
    let body = ''
    request.on('data', (chunk: Buffer) => (body += chunk.toString()))
    request.on('end', () => {
      providerRequests.push(`${request.url} ${body}${request.headers.authorization ?? ''}`)
      response.setHeader('content-type', 'application/json')
      response.end(
        JSON.stringify(
          request.url === '/token'
            ? { access_token: 't', token_type: 'bearer' }
            : { id: '42', email: anna.email },
        ),
      )
    })
  })
  await new Promise<void>((resolve) => void provider.listen(0, '127.0.0.1', resolve))
  const base = `http://127.0.0.1:${(provider.address() as AddressInfo).port}`
  mkdirSync(join(server.dataFolder, 'config'), { recursive: true })
  writeFileSync(
    join(server.dataFolder, 'config/sign-in.json'),
    JSON.stringify({
      facebook: {
        authorize: `${base}/consent`,
        token: `${base}/token`,
        user: `${base}/me`,
        client_id: 'bricks',
        client_secret: 'hidden',
      },
    }),
  )
  const consentUrl = new URL(await startSignIn('facebook'))
  expect(consentUrl.origin + consentUrl.pathname).toBe(`${base}/consent`)
  expect(consentUrl.searchParams.get('code_challenge_method')).toBe('S256')
  const state = consentUrl.searchParams.get('state')!
  const { code } = await readResult(`${server.url}/auth/facebook/callback?code=c&state=${state}`)
  // The local provider doesn't verify e-mail addresses, so the same address at another provider must lead to
  // another user.
  const { id } = await userOf(await signInClient(await server.signIn()))
  const { token } = (await (await redeemCode(await server.signIn(), code!)).json()) as { token: string }
  expect((await userOf(new TestClient(server.url, token))).id).not.toBe(id)
  expect(providerRequests[0]).toMatch(/^\/token .*code=c.*code_verifier=/)
  expect(providerRequests[1]).toBe('/me Bearer t')
  provider.close()
})

test('a failed sign-in is logged without data of the provider', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const state = new URL(await startSignIn()).searchParams.get('state')!
  const response = new URLSearchParams({ code: 'secret', iss: 'https://example.org', state })
  expect((await send(`${server.url}/auth/google/callback?${response}`)).status).toBe(400)
  const logged = format(...log.mock.calls[0]!)
  log.mockRestore()
  expect(logged).toMatch(/Signing in has failed: .*issuer/)
  expect(logged).not.toContain('secret')
})

test('invalid settings make signing in fail instead of using the local provider', async () => {
  const file = join(server.dataFolder, 'config/sign-in.json')
  mkdirSync(dirname(file), { recursive: true })
  for (const content of ['{"google":{"authorize":"https://example.org"},}', '{"facebok":{}}']) {
    writeFileSync(file, content)
    const page = await send(`${server.url}/auth/google/start?challenge=${challengeOf(verifier)}`)
    expect(page.status).toBe(400)
    expect(await page.text()).toContain('{&quot;error&quot;:&quot;failed&quot;}')
  }
  rmSync(file)
  expect(await startSignIn()).toContain('/auth/played/google')
})
