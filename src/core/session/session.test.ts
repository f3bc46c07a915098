import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { memoryStorage, Preferences } from '../storage/preferences'
import { Session } from './session'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

const day = 86_400_000

/** A phone, and a server that can run on different data folders. Each folder has its own users. */
function startPhone() {
  const usersByFolder: Record<string, Map<string, string>> = {
    home: new Map(),
    wrong: new Map(),
    worse: new Map(),
  }
  const server = { folder: 'home', users: 0, isUnreachable: false }
  const stored = new Map<string, string>()
  const preferences = new Preferences(memoryStorage(stored))
  let cookie: string | undefined
  const fetch = async (_address: RequestInfo | URL, request?: RequestInit) => {
    if (server.isUnreachable) throw new TypeError('Failed to fetch')
    const users = usersByFolder[server.folder]!
    const body = JSON.parse(String(request?.body ?? '{}')) as { refresh_token?: string; known?: boolean }
    const refreshTokenFromCookie = body.known ? cookie : undefined
    const refresh_token = body.refresh_token ?? refreshTokenFromCookie ?? `phone ${server.users}`
    cookie = refresh_token
    const uid = users.get(refresh_token) ?? `user ${++server.users}`
    users.set(refresh_token, uid)
    return Response.json({ uid, token: `${server.folder}: ${uid}`, refresh_token, expires_in: 3600 })
  }
  const open = () => {
    const session = new Session('', preferences, fetch)
    session.onUserReplaced = (isPreviousUser) => void replacements.push(isPreviousUser)
    return session
  }
  const replacements: boolean[] = []
  /** Sends a request to the server while it runs on this folder. Returns the id of the phone's user there. */
  const connectTo = async (folder: string) => {
    server.folder = folder
    const session = open()
    await session.withToken(
      async (token) => token,
      (token) => !token.startsWith(`${folder}: `),
    )
    return session.uid
  }
  const deleteCookie = () => (cookie = undefined)
  return { server, usersByFolder, stored, replacements, deleteCookie, open, connectTo }
}

it('returns to an earlier user as soon as a server knows them', async () => {
  const { server, replacements, connectTo } = startPhone()
  expect(await connectTo('home')).toBe('user 1')
  expect(await connectTo('wrong')).toBe('user 2')
  expect(await connectTo('worse')).toBe('user 3')
  expect(await connectTo('home')).toBe('user 1')
  expect(replacements).toEqual([false, false, true])
  expect([await connectTo('worse'), await connectTo('wrong'), await connectTo('home')]).toEqual([
    'user 3',
    'user 2',
    'user 1',
  ])
  expect(server.users).toBe(3)
})

it('cancels a sign-in when the server no longer knows the user', async () => {
  const { usersByFolder, connectTo, open } = startPhone()
  await connectTo('home')
  const session = open()
  await session.signIn('code', 'verifier')
  expect(session.hasPendingSignIn).toBe(true)
  usersByFolder.home!.clear()
  vi.setSystemTime(Date.now() + day)
  await expect(session.completeSignIn(async () => {})).rejects.toThrow('no longer knows')
  expect([session.uid, session.hasPendingSignIn]).toEqual(['user 1', false])
})

it('keeps the user while the server is unreachable', async () => {
  const { server, connectTo, open } = startPhone()
  await connectTo('home')
  server.isUnreachable = true
  await expect(connectTo('wrong')).rejects.toThrow('not reached')
  expect(open().uid).toBe('user 1')
  server.isUnreachable = false
  expect(await connectTo('home')).toBe('user 1')
})

it('uses the same user in every tab after the browser has deleted the storage', async () => {
  const { stored, open } = startPhone()
  const tokenOf = (session: Session) => session.withToken(async (token) => token)
  const [tab, otherTab] = [open(), open()]
  expect(await tokenOf(tab)).toBe('home: user 1')
  await otherTab.switchToAnonymous()
  stored.clear()
  expect(await tokenOf(tab)).toBe('home: user 2')
  expect(await tokenOf(otherTab)).toBe('home: user 2')
})

it('reports the new user when the browser has deleted the storage and the cookie', async () => {
  const { stored, replacements, deleteCookie, open } = startPhone()
  const tokenOf = (session: Session) => session.withToken(async (token) => token)
  const session = open()
  expect(await tokenOf(session)).toBe('home: user 1')
  stored.clear()
  expect(await tokenOf(session)).toBe('home: user 1')
  expect(replacements).toEqual([])
  stored.clear()
  deleteCookie()
  expect(await tokenOf(session)).toBe('home: user 2')
  expect(replacements).toEqual([false])
})
