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
const challenge = createHash('sha256').update(verifier).digest('base64url')

let server: TestServer
let later = 0
beforeAll(async () => {
  server = await startTestServer({ now: () => new Date(Date.now() + later) })
})
afterAll(() => server.close())

const go = (url: string, form?: Record<string, string>) =>
  fetch(url, {
    redirect: 'manual',
    ...(form && { method: 'POST', body: new URLSearchParams(form) }),
  })
const start = async (provider = 'google') =>
  (await go(`${server.url}/auth/${provider}/start?challenge=${challenge}`)).headers.get('location')!

const anna = { email: 'anna@example.org', password: 'brick by brick' }

/** What the page at the end leaves for the app. */
async function answerOf(callback: string): Promise<{ code?: string; error?: string }> {
  const page = await (await go(callback)).text()
  return JSON.parse(/data-answer="([^"]*)"/.exec(page)![1]!.replaceAll('&quot;', '"')) as { code?: string }
}

async function codeFor(person = anna): Promise<string> {
  const agreed = await go(await start(), person)
  return (await answerOf(agreed.headers.get('location')!)).code!
}

function redeem(client: TestClient, code: string, by = verifier): Promise<Response> {
  return fetch(`${server.url}/auth/sign-in`, {
    method: 'POST',
    headers: { authorization: `Bearer ${client.token}` },
    body: JSON.stringify({ code, verifier: by }),
  })
}

async function signedIn(client: TestClient, person = anna): Promise<TestClient> {
  const { token } = (await (await redeem(client, await codeFor(person))).json()) as { token: string }
  return new TestClient(server.url, token)
}

async function userOf(client: TestClient) {
  const answer = await client.request(GetOrCreateUserProfile, { recreateAvatar: false })
  return answer.get_or_create_user!.user!
}

test('whoever signs in stays who they are, and is found again from another device', async () => {
  const phone = await server.signIn()
  const before = await userOf(phone)
  expect(before.is_anonymous).toBe(true)
  const first = await signedIn(phone)
  expect(await userOf(first)).toMatchObject({ id: before.id, is_anonymous: false })

  const tablet = await server.signIn()
  const guest = await userOf(tablet)
  const second = await signedIn(tablet)
  expect((await userOf(second)).id).toBe(before.id)
  expect((await userOf(tablet)).id).toBe(guest.id)

  // Should the answer get lost, the device still belongs to the same user.
  await second.request(MergeProfiles, { sourceToken: tablet.token, targetToken: second.token })
  expect((await userOf(tablet)).id).toBe(before.id)

  // Signing out ends the session, not the user.
  const headers = { authorization: `Bearer ${second.token}` }
  await fetch(`${server.url}/auth/account`, { method: 'DELETE', headers })
  for (const ended of [second, tablet]) await expect(userOf(ended)).rejects.toThrow('UNRECOGNIZED')
  expect((await userOf(first)).id).toBe(before.id)

  // Somebody else on the same phone doesn't become the same user.
  const ben = await signedIn(first, { email: 'ben@example.org', password: 'another brick' })
  expect((await userOf(ben)).id).not.toBe(before.id)
})

/** A browser that keeps its cookies, and what the app stores there until `loseStored`. */
function startBrowser() {
  const cookies = new Map<string, string>()
  const browse: typeof fetch = async (address, options) => {
    const cookie = [...cookies].map((pair) => pair.join('=')).join('; ')
    const answer = await fetch(address, { ...options, headers: { ...options?.headers, cookie } })
    for (const sent of answer.headers.getSetCookie()) {
      const [, name, value] = /(.*?)=(.*?);/.exec(sent)!
      cookies.set(name!, value!)
    }
    return answer
  }
  let preferences = new Preferences(memoryStorage())
  return {
    loseStored: () => void (preferences = new Preferences(memoryStorage())),
    /** Opens the app, and tells who it is. */
    async come({ url }: TestServer = server) {
      const session = new Session(url, preferences, browse)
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

test('some minutes on another data folder cost a phone nothing, signed in or not', async () => {
  const elsewhere = await startTestServer()
  const { come, loseStored } = startBrowser()
  const { session, user } = await come()
  expect((await come(elsewhere)).user).not.toBe(user)
  expect((await come()).user).toBe(user)

  await signInAs('uma@example.org', session)
  expect((await come(elsewhere)).session.provider).toBeUndefined()
  expect(await come()).toMatchObject({ user, session: { provider: 'google' } })

  // Not even when it loses there what it had stored.
  loseStored()
  expect((await come(elsewhere)).user).not.toBe(user)
  loseStored()
  expect(await come()).toMatchObject({ user, session: { provider: 'google' } })
  await elsewhere.close()
})

test('a phone that has lost all that was stored is itself again, until somebody signs out', async () => {
  const { come, loseStored } = startBrowser()
  // In two windows at once.
  const [{ user }, other] = await Promise.all([come(), come()])
  expect(other.user).toBe(user)
  loseStored()
  const { session, user: again } = await come()
  expect(again).toBe(user)

  const before = await session.withToken(async (token) => new TestClient(server.url, token))
  await signInAs('ole@example.org', session)
  loseStored()
  const back = await come()
  expect(back).toMatchObject({ user, session: { provider: 'google' } })

  // The app has been open for long.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 3_600_000 })
  await back.session.switchToAnonymous()
  vi.useRealTimers()
  const next = await come()
  expect(next.user).not.toBe(user)
  loseStored()
  expect((await come()).user).toBe(next.user)
  await expect.poll(() => userOf(before).catch(String)).toContain('UNRECOGNIZED')
})

test('gives an account back only to the app that has lost it, and counts no new one for it', async () => {
  const ask = async (body?: object, headers: Record<string, string> = {}) => {
    const options = { method: 'POST', headers, body: body && JSON.stringify(body) }
    const answer = await fetch(`${server.url}/auth/anonymous`, options)
    const cookie = answer.headers
      .getSetCookie()
      .map((each) => each.split(';')[0])
      .join('; ')
    const { uid } = (await answer.json()) as { uid?: string }
    return { uid, cookie }
  }
  const { uid, cookie } = await ask()
  const known = { known: true }
  // A page from before, which signs out; another site on this computer; and a guess.
  for (const [body, headers] of [
    [{}, { cookie }],
    [known, { cookie, 'sec-fetch-site': 'same-site' }],
    [known, { cookie: 'phone=guess' }],
    [known, { cookie: cookie.replace('phone', 'session') }],
  ] as const)
    expect((await ask(body, headers)).uid).not.toBe(uid)

  const limits = join(server.dataFolder, 'config/limits.json')
  mkdirSync(dirname(limits), { recursive: true })
  writeFileSync(limits, '{"accounts":0}')
  expect((await ask(known)).uid).toBeUndefined()
  const fromApp: Record<string, string>[] = [{ cookie }, { cookie, 'sec-fetch-site': 'same-origin' }]
  for (const headers of fromApp) expect(await ask(known, headers)).toEqual({ uid, cookie })
  rmSync(limits)
})

test('only the app that began gets in, once, in time, and with the right password', async () => {
  const client = await server.signIn()
  const code = await codeFor()
  expect((await redeem(client, code, 'w'.repeat(43))).status).toBe(400)
  expect((await redeem(client, code)).status).toBe(400)
  const old = await codeFor()
  later += 16 * 60_000
  expect((await redeem(client, old)).status).toBe(400)

  const refused = await go(await start(), { ...anna, password: 'not the same' })
  expect([refused.status, refused.headers.get('location')]).toEqual([422, null])
  const turnedBack = await go(await start(), { no: '' })
  expect(await answerOf(turnedBack.headers.get('location')!)).toEqual({ error: 'cancelled' })

  const agreed = (await go(await start(), anna)).headers.get('location')!
  expect(await answerOf(agreed)).toHaveProperty('code')
  expect(await answerOf(agreed)).toEqual({ error: 'expired' })

  // A code goes nowhere else.
  const elsewhere = new URL(await start())
  elsewhere.searchParams.set('redirect_uri', 'https://example.org/')
  expect((await go(elsewhere.href, anna)).status).toBe(400)
})

test('a password that was forgotten can be emptied by hand, and the next one counts', async () => {
  const tim = { email: 'tim@example.org', password: 'my first bricks' }
  const { id } = await userOf(await signedIn(await server.signIn(), tim))
  server.services.db.run("update played_people set password_hash = '' where email = ?", tim.email)
  const again = { ...tim, password: 'my next bricks' }
  expect((await userOf(await signedIn(await server.signIn(), again))).id).toBe(id)
  expect((await go(await start(), tim)).status).toBe(422)
})

test('whoever deletes their account leaves no e-mail address behind', async () => {
  const eve = { email: 'eve@example.org', password: 'all of my bricks' }
  const before = await signedIn(await server.signIn(), eve)
  const { id } = await userOf(before)
  const known = () => server.services.db.all('select 1 from played_people where email = ?', eve.email).length
  expect(known()).toBe(1)
  await before.request(DeleteAccount, {})
  expect(known()).toBe(0)
  const after = await signedIn(await server.signIn(), { ...eve, password: 'other bricks' })
  expect((await userOf(after)).id).not.toBe(id)
})

test('a provider that the settings name is asked instead', async () => {
  const asked: string[] = []
  const provider = createServer((request, response) => {
    let body = ''
    request.on('data', (chunk: Buffer) => (body += chunk.toString()))
    request.on('end', () => {
      asked.push(`${request.url} ${body}${request.headers.authorization ?? ''}`)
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
  const consent = new URL(await start('facebook'))
  expect(consent.origin + consent.pathname).toBe(`${base}/consent`)
  expect(consent.searchParams.get('code_challenge_method')).toBe('S256')
  const state = consent.searchParams.get('state')!
  const { code } = await answerOf(`${server.url}/auth/facebook/callback?code=c&state=${state}`)
  // Whoever says here that this is their address may not become who has proved it elsewhere.
  const { id } = await userOf(await signedIn(await server.signIn()))
  const { token } = (await (await redeem(await server.signIn(), code!)).json()) as { token: string }
  expect((await userOf(new TestClient(server.url, token))).id).not.toBe(id)
  expect(asked[0]).toMatch(/^\/token .*code=c.*code_verifier=/)
  expect(asked[1]).toBe('/me Bearer t')
  provider.close()
})

test('why nobody could be signed in is written down without what the provider sent', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const state = new URL(await start()).searchParams.get('state')!
  const answer = new URLSearchParams({ code: 'secret', iss: 'https://example.org', state })
  expect((await go(`${server.url}/auth/google/callback?${answer}`)).status).toBe(400)
  const written = format(...log.mock.calls[0]!)
  log.mockRestore()
  expect(written).toMatch(/signed in: .*issuer/)
  expect(written).not.toContain('secret')
})

test('nobody becomes somebody else by a slip in the settings', async () => {
  const file = join(server.dataFolder, 'config/sign-in.json')
  mkdirSync(dirname(file), { recursive: true })
  for (const content of ['{"google":{"authorize":"https://example.org"},}', '{"facebok":{}}']) {
    writeFileSync(file, content)
    const page = await go(`${server.url}/auth/google/start?challenge=${challenge}`)
    expect(page.status).toBe(400)
    expect(await page.text()).toContain('{&quot;error&quot;:&quot;failed&quot;}')
  }
  rmSync(file)
  expect(await start()).toContain('/auth/played/google')
})
