import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppEvents } from '../events'
import { failOffline, testServices } from '../testing'
import { AuthBloc } from './auth-bloc'
import { GetOrCreateUserProfileMinimal, MergeProfiles } from './operations.generated'
import { Session } from './session'

beforeEach(() => vi.stubGlobal('navigator', { language: 'de-AT' }))
afterEach(() => vi.unstubAllGlobals())

const hour = 3600

/** An app whose anonymous user is "guest". Signing in leads to the user "frida". */
function startApp(kept = new Map<string, string>()) {
  const server = testServices(Object.fromEntries(kept))
  const users = { guest: 'guest' }
  const sent: string[] = []
  const answers: Record<string, () => Promise<unknown> | unknown> = {
    anonymous: () => ({ uid: 'a', token: 'guest-token', refresh_token: 'r', expires_in: hour }),
    refresh: () => ({ uid: 'a', token: 'guest-token-2', refresh_token: 'r', expires_in: hour }),
    'sign-in': () => ({
      uid: 'f',
      token: 'frida-token',
      refresh_token: 'fr',
      expires_in: hour,
      provider: 'google',
      email: 'frida@example.org',
    }),
  }
  const session = new Session('', server.preferences, async (url, request) => {
    const path = String(url).replace('/auth/', '')
    sent.push(`${path} ${String(request?.body)}`)
    return Response.json(await answers[path]!())
  })
  server.mockOperation(GetOrCreateUserProfileMinimal, async () => {
    const id = await session.withToken(async (token) => (token.startsWith('frida') ? 'frida' : users.guest))
    return { get_or_create_user: { user: { id } } }
  })
  server.mockOperation(MergeProfiles, () => ({ merge_profiles: { target_user: { id: 'frida' } } }))
  const heard: (keyof AppEvents)[] = []
  for (const name of ['UserChanged', 'ProfilesMerged', 'AccountChanged'] as const)
    server.events.on(name, () => heard.push(name))

  let stored = () => {}
  let address = ''
  let close = () => {}
  const auth = new AuthBloc({
    ...server,
    session,
    signInWindow: {
      open: async (addressFor) => {
        address = await addressFor(true)
        await new Promise<void>((resolve) => (close = resolve))
      },
      onStorageChange: (_key, react) => {
        stored = react
        return () => {}
      },
    },
  })
  return {
    server,
    users,
    session,
    auth,
    heard,
    sent,
    answers,
    opened: () => address,
    /** Completes the provider's page, which stores the result and closes. */
    async signIn(answer: object = { code: 'c' }) {
      address = ''
      const closed = auth.signInRequested('google')
      await vi.waitFor(() =>
        expect(address).toMatch(/^https:\/\/our.site\/auth\/google\/start\?challenge=[\w-]{43}&/),
      )
      server.preferences.set(
        { key: 'signInAnswer', fallback: {}, accepts: () => true } as never,
        answer as never,
      )
      stored()
      await settled()
      close()
      await closed
    },
  }
}

const settled = () => new Promise((resolve) => setTimeout(resolve, 5))

it('brings along what the anonymous user had, and only then changes the user', async () => {
  const app = startApp()
  app.server.mockOperation(MergeProfiles, () => ({
    merge_profiles: { target_user: { id: 'frida', merged: '3' } },
  }))
  const pileMoved = vi.fn()
  app.server.events.on('PileMovedToPocket', pileMoved)
  await app.auth.initUserRequested()
  await app.signIn()
  expect(app.server.requestsOf(MergeProfiles)).toEqual([
    { sourceToken: 'guest-token', targetToken: 'frida-token' },
  ])
  expect(app.auth.state).toMatchObject({ userId: 'frida', isAnonymous: false, signInStatus: 'success' })
  expect(app.heard).toEqual(['ProfilesMerged', 'AccountChanged', 'UserChanged'])
  expect(pileMoved).toHaveBeenCalledExactlyOnceWith({ pocket: 3 })
  expect(app.session).toMatchObject({ uid: 'a', provider: 'google', hasPendingSignIn: false })

  await app.auth.signOutRequested()
  expect(app.auth.state).toMatchObject({ userId: 'guest', isAnonymous: true })
  expect(app.sent.at(-1)).toMatch(/^account/)
})

it.each([
  ['the connection comes back', (app: ReturnType<typeof startApp>) => app],
  ['the app is opened again', (app: ReturnType<typeof startApp>) => startApp(app.server.kept)],
])('keeps the user when the network goes in the middle, and goes on when %s', async (_when, next) => {
  const app = startApp()
  await app.auth.initUserRequested()
  app.server.mockOperation(MergeProfiles, failOffline)
  await app.signIn()
  expect(app.auth.state).toMatchObject({ userId: 'guest', isAnonymous: true, signInStatus: 'error' })
  expect(app.session.uid).toBe('a')

  const later = next(app)
  later.server.mockOperation(MergeProfiles, () => ({ merge_profiles: { target_user: { id: 'frida' } } }))
  if (later === app) app.server.events.send('ConnectionRestored', {})
  else await later.auth.initUserRequested()
  await settled()
  expect(later.auth.state).toMatchObject({ userId: 'frida', isAnonymous: false })
  expect(later.session.provider).toBe('google')
})

it('hands over what lies on the phone also when only the answer was lost', async () => {
  const app = startApp()
  const handedOver = vi.fn()
  app.server.events.on('ProfilesMerged', handedOver)
  await app.auth.initUserRequested()
  app.server.mockOperation(MergeProfiles, () => {
    app.users.guest = 'frida'
    return failOffline()
  })
  await app.signIn()
  app.server.mockOperation(MergeProfiles, () => ({ merge_profiles: { target_user: { id: 'frida' } } }))
  app.server.events.send('ConnectionRestored', {})
  await settled()
  expect(app.session.provider).toBe('google')
  expect(handedOver).toHaveBeenCalledExactlyOnceWith({ from: 'guest', to: 'frida' })
})

it.each(['sign-in', 'merge'])(
  'takes an answer also when it comes during the %s that an earlier one has begun',
  async (step) => {
    const app = startApp()
    await app.auth.initUserRequested()
    let end = () => {}
    const ended = new Promise<void>((resolve) => (end = resolve))
    const signIn = app.answers['sign-in']!
    if (step === 'sign-in') app.answers['sign-in'] = () => ended.then(signIn)
    app.server.mockOperation(MergeProfiles, async () => {
      await ended
      return { merge_profiles: { target_user: { id: 'frida' } } }
    })
    await app.signIn()
    await app.signIn({ code: 'next' })
    end()
    await settled()
    expect(app.sent).toContainEqual(expect.stringMatching(/^sign-in .*"next"/))
  },
)

it('leads nowhere while the server is away, where the browser would show its own error', async () => {
  const app = startApp()
  await app.auth.initUserRequested()
  app.server.mockOperation(GetOrCreateUserProfileMinimal, failOffline)
  await app.auth.signInRequested('google')
  expect(app.opened()).toBe('')
  expect(app.auth.state.signInStatus).toBe('error')
})

it('is not undone by a token that is renewed meanwhile', async () => {
  const app = startApp()
  await app.auth.initUserRequested()
  let renew = () => {}
  app.answers.refresh = () =>
    new Promise((resolve) => {
      renew = () => resolve({ uid: 'a', token: 'guest-late', refresh_token: 'r', expires_in: hour })
    })
  app.server.mockOperation(MergeProfiles, () => {
    // Meanwhile the server rejects the token of another request.
    void app.session.withToken(
      async (token) => token,
      (token) => token === 'guest-token',
    )
    return { merge_profiles: { target_user: { id: 'frida' } } }
  })
  await app.signIn()
  renew()
  await settled()
  expect(app.session.provider).toBe('google')
})

it.each([
  [{ error: 'cancelled' }, 'initial'],
  [{ error: 'failed' }, 'error'],
])('stays who it was after %o', async (answer, signInStatus) => {
  const app = startApp()
  await app.auth.initUserRequested()
  await app.signIn(answer)
  expect(app.auth.state).toMatchObject({ userId: 'guest', signInStatus })
  expect(app.sent.some((request) => request.startsWith('sign-in'))).toBe(false)
})
