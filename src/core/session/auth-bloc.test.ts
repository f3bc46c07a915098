import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AnalyticsService } from '../analytics/analytics'
import { ApiError } from '../api/api'
import { type AppEvents, AppEventBus } from '../events'
import { memoryStorage, Preferences } from '../storage/preferences'
import { testServices } from '../testing'
import { AuthBloc } from './auth-bloc'
import type { Session } from './session'

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('navigator', { language: 'de-AT' })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function startApp(stored = new Map<string, string>()) {
  const server = { user: 'ann', deletesAccounts: true, beforeResponse: async () => {} }
  /** User properties that analytics has stored. */
  const analyticsProperties: Record<string, unknown> = {}
  /** Accounts that were signed in when analytics sent its events. */
  const flushedAccounts: string[] = []
  const events = new AppEventBus()
  const sentEvents: (keyof AppEvents)[] = []
  for (const name of ['AccountChanged', 'UserChanged'] as const) events.on(name, () => sentEvents.push(name))
  const session = {
    uid: 'account',
    onUserReplaced: () => {},
    switchToAnonymous: vi.fn(async () => {
      server.user = 'bob'
      session.uid = 'next account'
    }),
    deleteAccount: vi.fn(async () => {}),
  }
  const api = {
    request: vi.fn(async ({ name }: { name: string }) => {
      const { user, beforeResponse } = server
      await beforeResponse()
      return name === 'DeleteAccount'
        ? { delete_account: { success: server.deletesAccounts } }
        : { get_or_create_user: { user: { id: user } } }
    }),
  }
  const storageListeners = new Map<string, () => void>()
  const auth = new AuthBloc({
    api: api as never,
    session: session as unknown as Session,
    config: testServices().config,
    signInWindow: {
      open: async () => {},
      onStorageChange: (key, listener) => {
        storageListeners.set(key, listener)
        return () => {}
      },
    },
    preferences: new Preferences(memoryStorage(stored)),
    events,
    analytics: new AnalyticsService({
      track() {},
      flush: () => void flushedAccounts.push(session.uid),
      setUserProperties: (properties) => void Object.assign(analyticsProperties, properties),
      setUser: () => Object.keys(analyticsProperties).forEach((name) => delete analyticsProperties[name]),
    }),
  })
  return {
    analyticsProperties,
    flushedAccounts,
    server,
    stored,
    session,
    api,
    events,
    sentEvents,
    storageListeners,
    auth,
  }
}

const offline = () => Promise.reject(new ApiError('Offline', 'offline'))

it('loads a new user before showing the app, and does not wait for a known one', async () => {
  const first = startApp()
  await first.auth.initUserRequested()
  expect(first.auth.state).toMatchObject({ accessStatus: 'authorized', userId: 'ann' })
  expect(first.api.request).toHaveBeenCalledWith(expect.anything(), { countryCode: 'AT' })
  expect(first.sentEvents).toEqual([])

  const second = startApp(first.stored)
  second.server.beforeResponse = () => new Promise(() => {})
  await second.auth.initUserRequested()
  expect(second.auth.state).toMatchObject({ accessStatus: 'authorized', userId: 'ann' })
})

it.each([
  ['is unreachable', offline],
  ['does not respond', () => new Promise<void>(() => {})],
])('lets a new user in when the server %s, and loads them later', async (_name, beforeResponse) => {
  const { server, events, sentEvents, auth } = startApp()
  server.beforeResponse = beforeResponse
  const started = auth.initUserRequested()
  await vi.advanceTimersByTimeAsync(3000)
  await started
  expect(auth.state).toMatchObject({ accessStatus: 'authorized', userId: '' })
  server.beforeResponse = async () => {}
  events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(0)
  expect(auth.state.userId).toBe('ann')
  expect(sentEvents).toEqual(['UserChanged'])
})

it.each(['signOutRequested', 'deleteAccountRequested'] as const)(
  '%s keeps the user until there is a new one',
  async (signOut) => {
    const { analyticsProperties, flushedAccounts, server, session, sentEvents, auth } = startApp()
    await auth.initUserRequested()
    session.switchToAnonymous.mockImplementationOnce(offline)
    await auth[signOut]()
    expect(auth.state).toMatchObject({ signOutStatus: 'error', userId: 'ann' })
    expect(sentEvents).toEqual([])
    server.user = 'ann'
    await auth[signOut]()
    expect(auth.state).toMatchObject({ signOutStatus: 'success', userId: 'bob' })
    expect(sentEvents).toEqual(['AccountChanged', 'UserChanged'])
    expect(analyticsProperties).toMatchObject({ stavlin_user_id: 'bob' })
    expect(new Set(flushedAccounts)).toEqual(new Set(['account']))
  },
)

it('shows the new user as soon as another window has signed out', async () => {
  const { server, sentEvents, storageListeners, auth } = startApp()
  await auth.initUserRequested()
  await vi.advanceTimersByTimeAsync(0)
  server.user = 'bob'
  storageListeners.get('userIdKey')!()
  await vi.advanceTimersByTimeAsync(0)
  expect(auth.state.userId).toBe('bob')
  expect(sentEvents).toEqual(['UserChanged'])
})

it.each([
  ['after unsaved changes have been saved', true],
  ['after ten seconds if saving them takes longer', false],
])('signs out %s', async (_name, isSaved) => {
  const { session, events, auth } = startApp()
  await auth.initUserRequested()
  let finishSaving = () => {}
  const saved = new Promise<void>((resolve) => (finishSaving = resolve))
  events.on('SignOutStarted', ({ waitUntil }) => waitUntil(saved))
  const signedOut = auth.signOutRequested()
  await vi.advanceTimersByTimeAsync(9000)
  expect(session.switchToAnonymous).not.toHaveBeenCalled()
  if (isSaved) finishSaving()
  else await vi.advanceTimersByTimeAsync(1000)
  await signedOut
  expect(auth.state).toMatchObject({ signOutStatus: 'success', userId: 'bob' })
})

it('finishes signing out when the new user is loaded only later', async () => {
  const { server, stored, events, sentEvents, auth } = startApp()
  await auth.initUserRequested()
  server.beforeResponse = offline
  await auth.signOutRequested()
  expect([auth.state.signOutStatus, sentEvents]).toEqual(['error', []])

  const restarted = startApp(new Map(stored))
  restarted.server.user = 'bob'
  await restarted.auth.initUserRequested()
  await vi.advanceTimersByTimeAsync(0)
  expect(restarted.sentEvents).toEqual(['AccountChanged', 'UserChanged'])

  server.beforeResponse = async () => {}
  events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(0)
  expect([auth.state.signOutStatus, sentEvents]).toEqual(['success', ['AccountChanged', 'UserChanged']])
})

it('finishes deleting an account when the server creates the new user later', async () => {
  const { server, session, sentEvents, auth } = startApp()
  await auth.initUserRequested()
  session.switchToAnonymous.mockImplementationOnce(offline)
  await auth.deleteAccountRequested()
  expect([auth.state.signOutStatus, sentEvents]).toEqual(['error', []])
  server.user = 'bob'
  session.onUserReplaced()
  await vi.advanceTimersByTimeAsync(0)
  expect([auth.state.signOutStatus, sentEvents]).toEqual(['success', ['AccountChanged', 'UserChanged']])
})

it('does not return to a user who has signed out when a late response names them', async () => {
  const { server, events, sentEvents, auth } = startApp()
  await auth.initUserRequested()
  let releaseResponse = () => {}
  server.beforeResponse = () => new Promise((resolve) => (releaseResponse = resolve))
  events.send('ConnectionRestored', {})
  server.beforeResponse = async () => {}
  await auth.signOutRequested()
  sentEvents.length = 0
  releaseResponse()
  await vi.advanceTimersByTimeAsync(0)
  expect(auth.state.userId).toBe('bob')
  expect(sentEvents).toEqual([])
})

it('keeps the user if the server did not delete the account', async () => {
  const { server, session, auth } = startApp()
  await auth.initUserRequested()
  server.deletesAccounts = false
  await auth.deleteAccountRequested()
  expect(auth.state).toMatchObject({ signOutStatus: 'error', userId: 'ann' })
  expect(session.switchToAnonymous).not.toHaveBeenCalled()
})
