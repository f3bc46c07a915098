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

function start(stored = new Map<string, string>()) {
  const server = { user: 'ann', deletes: true, answer: async () => {} }
  /** User properties that analytics has stored. */
  const profile: Record<string, unknown> = {}
  /** The account that was signed in each time analytics sent its events. */
  const sentAs: string[] = []
  const events = new AppEventBus()
  const heard: (keyof AppEvents)[] = []
  for (const name of ['AccountChanged', 'UserChanged'] as const) events.on(name, () => heard.push(name))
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
      const { user, answer } = server
      await answer()
      return name === 'DeleteAccount'
        ? { delete_account: { success: server.deletes } }
        : { get_or_create_user: { user: { id: user } } }
    }),
  }
  const auth = new AuthBloc({
    api: api as never,
    session: session as unknown as Session,
    config: testServices().config,
    signInWindow: { open: async () => {}, onStorageChange: () => () => {} },
    preferences: new Preferences(memoryStorage(stored)),
    events,
    analytics: new AnalyticsService({
      track() {},
      flush: () => void sentAs.push(session.uid),
      setUserProperties: (properties) => void Object.assign(profile, properties),
      setUser: () => Object.keys(profile).forEach((name) => delete profile[name]),
    }),
  })
  return { profile, sentAs, server, stored, session, api, events, heard, auth }
}

const offline = () => Promise.reject(new ApiError('Away', 'offline'))

it('knows a new user before anything is shown, and an old one without asking', async () => {
  const first = start()
  await first.auth.initUserRequested()
  expect(first.auth.state).toMatchObject({ accessStatus: 'authorized', userId: 'ann' })
  expect(first.api.request).toHaveBeenCalledWith(expect.anything(), { countryCode: 'AT' })
  expect(first.heard).toEqual([])

  const second = start(first.stored)
  second.server.answer = () => new Promise(() => {})
  await second.auth.initUserRequested()
  expect(second.auth.state).toMatchObject({ accessStatus: 'authorized', userId: 'ann' })
})

it.each([
  ['is away', offline],
  ['does not answer', () => new Promise<void>(() => {})],
])('lets a new user in when the server %s, and learns who it is later', async (_name, answer) => {
  const { server, events, heard, auth } = start()
  server.answer = answer
  const started = auth.initUserRequested()
  await vi.advanceTimersByTimeAsync(3000)
  await started
  expect(auth.state).toMatchObject({ accessStatus: 'authorized', userId: '' })
  server.answer = async () => {}
  events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(0)
  expect(auth.state.userId).toBe('ann')
  expect(heard).toEqual(['UserChanged'])
})

it.each(['signOutRequested', 'deleteAccountRequested'] as const)(
  '%s: nothing is given up until the next user is there',
  async (leave) => {
    const { profile, sentAs, server, session, heard, auth } = start()
    await auth.initUserRequested()
    session.switchToAnonymous.mockImplementationOnce(offline)
    await auth[leave]()
    expect(auth.state).toMatchObject({ signOutStatus: 'error', userId: 'ann' })
    expect(heard).toEqual([])
    server.user = 'ann'
    await auth[leave]()
    expect(auth.state).toMatchObject({ signOutStatus: 'success', userId: 'bob' })
    expect(heard).toEqual(['AccountChanged', 'UserChanged'])
    expect(profile).toMatchObject({ stavlin_user_id: 'bob' })
    expect(new Set(sentAs)).toEqual(new Set(['account']))
  },
)

it('leaves nothing of who has signed out when the next user is known only later', async () => {
  const { server, stored, events, heard, auth } = start()
  await auth.initUserRequested()
  server.answer = offline
  await auth.signOutRequested()
  expect([auth.state.signOutStatus, heard]).toEqual(['error', []])

  const closedMeanwhile = start(new Map(stored))
  closedMeanwhile.server.user = 'bob'
  await closedMeanwhile.auth.initUserRequested()
  await vi.advanceTimersByTimeAsync(0)
  expect(closedMeanwhile.heard).toEqual(['AccountChanged', 'UserChanged'])

  server.answer = async () => {}
  events.send('ConnectionRestored', {})
  await vi.advanceTimersByTimeAsync(0)
  expect([auth.state.signOutStatus, heard]).toEqual(['success', ['AccountChanged', 'UserChanged']])
})

it('leaves nothing of a deleted account when the server makes the next one later by itself', async () => {
  const { server, session, heard, auth } = start()
  await auth.initUserRequested()
  session.switchToAnonymous.mockImplementationOnce(offline)
  await auth.deleteAccountRequested()
  expect([auth.state.signOutStatus, heard]).toEqual(['error', []])
  server.user = 'bob'
  session.onUserReplaced()
  await vi.advanceTimersByTimeAsync(0)
  expect([auth.state.signOutStatus, heard]).toEqual(['success', ['AccountChanged', 'UserChanged']])
})

it('does not go back to who has signed out, however late the server tells of them', async () => {
  const { server, events, heard, auth } = start()
  await auth.initUserRequested()
  let arrive = () => {}
  server.answer = () => new Promise((resolve) => (arrive = resolve))
  events.send('ConnectionRestored', {})
  server.answer = async () => {}
  await auth.signOutRequested()
  heard.length = 0
  arrive()
  await vi.advanceTimersByTimeAsync(0)
  expect(auth.state.userId).toBe('bob')
  expect(heard).toEqual([])
})

it('keeps an account that the server did not delete', async () => {
  const { server, session, auth } = start()
  await auth.initUserRequested()
  server.deletes = false
  await auth.deleteAccountRequested()
  expect(auth.state).toMatchObject({ signOutStatus: 'error', userId: 'ann' })
  expect(session.switchToAnonymous).not.toHaveBeenCalled()
})
