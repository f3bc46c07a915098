import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppEvents } from '../events'
import { textPreference } from '../storage/preferences'
import { failOffline, testServices } from '../testing'
import { AuthBloc } from './auth-bloc'
import { GetOrCreateUserProfileMinimal, MergeProfiles } from './operations.generated'
import { Session } from './session'

beforeEach(() => vi.stubGlobal('navigator', { language: 'de-AT' }))
afterEach(() => vi.unstubAllGlobals())

const hour = 3600

/** An app whose anonymous user is "guest". Signing in leads to the user "frida". */
function startApp(stored = new Map<string, string>()) {
  const server = testServices(Object.fromEntries(stored))
  const users = { guest: 'guest' }
  const authRequests: string[] = []
  const authResponses: Record<string, () => Promise<unknown> | unknown> = {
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
    authRequests.push(`${path} ${String(request?.body)}`)
    return Response.json(await authResponses[path]!())
  })
  server.mockOperation(GetOrCreateUserProfileMinimal, async () => {
    const id = await session.withToken(async (token) => (token.startsWith('frida') ? 'frida' : users.guest))
    return { get_or_create_user: { user: { id } } }
  })
  server.mockOperation(MergeProfiles, () => ({ merge_profiles: { target_user: { id: 'frida' } } }))
  const sentEvents: (keyof AppEvents)[] = []
  for (const name of ['UserChanged', 'ProfilesMerged', 'AccountChanged'] as const)
    server.events.on(name, () => sentEvents.push(name))

  let onStorageChange = () => {}
  let signInUrl = ''
  let closeWindow = () => {}
  const auth = new AuthBloc({
    ...server,
    session,
    signInWindow: {
      open: async (urlFor) => {
        signInUrl = await urlFor(true)
        await new Promise<void>((resolve) => (closeWindow = resolve))
      },
      onStorageChange: (key, listener) => {
        if (key === 'signInAnswer') onStorageChange = listener
        return () => {}
      },
    },
  })
  /** Stores the result of a sign-in, as the last page in the provider's window does. */
  const storeResult = (result: object) => {
    server.preferences.set(
      { key: 'signInAnswer', fallback: {}, accepts: () => true } as never,
      result as never,
    )
    onStorageChange()
  }
  return {
    server,
    users,
    session,
    auth,
    sentEvents,
    authRequests,
    authResponses,
    openedUrl: () => signInUrl,
    storeResult,
    /** Signs in on the provider's page, which stores the result and closes. */
    async signIn(result: object = { code: 'c' }) {
      signInUrl = ''
      const closed = auth.signInRequested('google')
      await vi.waitFor(() =>
        expect(signInUrl).toMatch(/^https:\/\/our.site\/auth\/google\/start\?challenge=[\w-]{43}&/),
      )
      storeResult(result)
      await settled()
      closeWindow()
      await closed
    },
  }
}

const settled = () => new Promise((resolve) => setTimeout(resolve, 5))

it('moves the data of the anonymous user first, and then switches to the signed-in user', async () => {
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
  expect(app.sentEvents).toEqual(['ProfilesMerged', 'AccountChanged', 'UserChanged'])
  expect(pileMoved).toHaveBeenCalledExactlyOnceWith({ pocket: 3 })
  expect(app.session).toMatchObject({ uid: 'a', provider: 'google', hasPendingSignIn: false })

  await app.auth.signOutRequested()
  expect(app.auth.state).toMatchObject({ userId: 'guest', isAnonymous: true })
  expect(app.authRequests.at(-1)).toMatch(/^account/)
})

it.each([
  ['the server is reachable again', (app: ReturnType<typeof startApp>) => app],
  ['the app is started again', (app: ReturnType<typeof startApp>) => startApp(app.server.storedPreferences)],
])('keeps the user when a sign-in is interrupted, and finishes it when %s', async (_when, nextApp) => {
  const app = startApp()
  await app.auth.initUserRequested()
  app.server.mockOperation(MergeProfiles, failOffline)
  await app.signIn()
  expect(app.auth.state).toMatchObject({ userId: 'guest', isAnonymous: true, signInStatus: 'error' })
  expect(app.session.uid).toBe('a')

  const later = nextApp(app)
  // The user has seen the error already. An attempt in the background must not report it again.
  const onStatus = vi.fn()
  later.auth.on('signInStatus', onStatus)
  later.server.mockOperation(MergeProfiles, failOffline)
  later.server.events.send('ConnectionRestored', {})
  await settled()
  expect(onStatus).toHaveBeenCalledWith('loading', expect.anything())
  expect(onStatus).not.toHaveBeenCalledWith('error', expect.anything())

  later.server.mockOperation(MergeProfiles, () => ({ merge_profiles: { target_user: { id: 'frida' } } }))
  if (later === app) app.server.events.send('ConnectionRestored', {})
  else await later.auth.initUserRequested()
  await settled()
  expect(later.auth.state).toMatchObject({ userId: 'frida', isAnonymous: false })
  expect(later.session.provider).toBe('google')
})

it('moves the data on the phone to the new user even if the response was lost', async () => {
  const app = startApp()
  const onProfilesMerged = vi.fn()
  app.server.events.on('ProfilesMerged', onProfilesMerged)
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
  expect(onProfilesMerged).toHaveBeenCalledExactlyOnceWith({ from: 'guest', to: 'frida' })
})

it('processes a sign-in result that arrives while an earlier one is being processed', async () => {
  const app = startApp()
  await app.auth.initUserRequested()
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  const signIn = app.authResponses['sign-in']!
  app.authResponses['sign-in'] = () => released.then(signIn)
  await app.signIn()
  await app.signIn({ code: 'next' })
  release()
  await settled()
  expect(app.authRequests).toContainEqual(expect.stringMatching(/^sign-in .*"next"/))
})

it('finishes an interrupted sign-in instead of opening another, which would merge two accounts', async () => {
  const app = startApp()
  await app.auth.initUserRequested()
  app.server.mockOperation(MergeProfiles, failOffline)
  await app.signIn()
  const firstUrl = app.openedUrl()
  void app.auth.signInRequested('facebook')
  await settled()
  expect([app.openedUrl(), app.auth.state.signInStatus]).toEqual([firstUrl, 'error'])
  app.server.mockOperation(MergeProfiles, () => ({ merge_profiles: { target_user: { id: 'frida' } } }))
  await app.auth.signInRequested('facebook')
  expect(app.openedUrl()).toBe(firstUrl)
  expect(app.auth.state).toMatchObject({ userId: 'frida', isAnonymous: false, signInStatus: 'success' })
})

it('leaves the result to the window that opened the sign-in, and then shows the new user', async () => {
  const app = startApp()
  await app.auth.initUserRequested()
  vi.useFakeTimers()
  app.storeResult({ code: 'c' })
  await vi.advanceTimersByTimeAsync(1000)
  app.server.storedPreferences.delete('signInAnswer')
  app.users.guest = 'frida'
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(app.authRequests.some((request) => request.startsWith('sign-in'))).toBe(false)
  expect([app.auth.state.userId, app.sentEvents]).toEqual(['frida', ['UserChanged']])
})

it('leaves the result to another window that opened a sign-in later', async () => {
  const app = startApp()
  await app.auth.initUserRequested()
  await app.signIn({ error: 'cancelled' })
  app.server.preferences.set(textPreference('signInVerifier'), 'verifier of the other window')
  app.storeResult({ code: 'c' })
  await settled()
  expect(app.authRequests.some((request) => request.startsWith('sign-in'))).toBe(false)
})

it('opens no sign-in page while the server is unreachable', async () => {
  const app = startApp()
  await app.auth.initUserRequested()
  app.server.mockOperation(GetOrCreateUserProfileMinimal, failOffline)
  await app.auth.signInRequested('google')
  expect(app.openedUrl()).toBe('')
  expect(app.auth.state.signInStatus).toBe('error')
})

it('keeps the signed-in user when a pending token refresh ends later', async () => {
  const app = startApp()
  await app.auth.initUserRequested()
  let finishRefresh = () => {}
  app.authResponses.refresh = () =>
    new Promise((resolve) => {
      finishRefresh = () => resolve({ uid: 'a', token: 'guest-late', refresh_token: 'r', expires_in: hour })
    })
  app.server.mockOperation(MergeProfiles, () => {
    // While the users are being merged, the server rejects the token of another request.
    void app.session.withToken(
      async (token) => token,
      (token) => token === 'guest-token',
    )
    return { merge_profiles: { target_user: { id: 'frida' } } }
  })
  await app.signIn()
  finishRefresh()
  await settled()
  expect(app.session.provider).toBe('google')
})

it.each([
  [{ error: 'cancelled' }, 'initial'],
  [{ error: 'failed' }, 'error'],
])('keeps the user when the sign-in ends with %o', async (result, signInStatus) => {
  const app = startApp()
  await app.auth.initUserRequested()
  await app.signIn(result)
  expect(app.auth.state).toMatchObject({ userId: 'guest', signInStatus })
  expect(app.authRequests.some((request) => request.startsWith('sign-in'))).toBe(false)
})
