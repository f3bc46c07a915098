import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { memoryStorage, Preferences } from '../storage/preferences'
import { Session } from './session'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

const day = 86_400_000

/** A phone, and a server that can run on different data folders. Each folder knows only its own users. */
function start() {
  const folders: Record<string, Map<string, string>> = { home: new Map(), wrong: new Map(), worse: new Map() }
  const server = { folder: 'home', users: 0, isAway: false }
  const kept = new Map<string, string>()
  const preferences = new Preferences(memoryStorage(kept))
  let cookie: string | undefined
  const fetch = async (_address: RequestInfo | URL, request?: RequestInit) => {
    if (server.isAway) throw new TypeError('Failed to fetch')
    const known = folders[server.folder]!
    const body = JSON.parse(String(request?.body ?? '{}')) as { refresh_token?: string; known?: boolean }
    const recognised = body.known ? cookie : undefined
    const refresh_token = body.refresh_token ?? recognised ?? `phone ${server.users}`
    cookie = refresh_token
    const uid = known.get(refresh_token) ?? `user ${++server.users}`
    known.set(refresh_token, uid)
    return Response.json({ uid, token: `${server.folder}: ${uid}`, refresh_token, expires_in: 3600 })
  }
  const open = () => {
    const session = new Session('', preferences, fetch)
    session.onUserReplaced = (isBack) => void told.push(isBack)
    return session
  }
  const told: boolean[] = []
  /** Sends a request to the server on this data folder, and returns the resulting user id. */
  const comeTo = async (folder: string) => {
    server.folder = folder
    const session = open()
    await session.withToken(
      async (token) => token,
      (token) => !token.startsWith(`${folder}: `),
    )
    return session.uid
  }
  return { server, folders, kept, told, open, comeTo }
}

it('is itself again as soon as a server knows it, however many did not', async () => {
  const { server, told, comeTo } = start()
  expect(await comeTo('home')).toBe('user 1')
  expect(await comeTo('wrong')).toBe('user 2')
  expect(await comeTo('worse')).toBe('user 3')
  expect(await comeTo('home')).toBe('user 1')
  expect(told).toEqual([false, false, true])
  expect([await comeTo('worse'), await comeTo('wrong'), await comeTo('home')]).toEqual([
    'user 3',
    'user 2',
    'user 1',
  ])
  expect(server.users).toBe(3)
})

it('waits no longer for who has signed in when the server has forgotten them', async () => {
  const { folders, comeTo, open } = start()
  await comeTo('home')
  const session = open()
  await session.signIn('code', 'verifier')
  expect(session.hasPendingSignIn).toBe(true)
  folders.home!.clear()
  vi.setSystemTime(Date.now() + day)
  await expect(session.completeSignIn(async () => {})).rejects.toThrow('no longer knows')
  expect([session.uid, session.hasPendingSignIn]).toEqual(['user 1', false])
})

it('keeps the user while the server goes away in the middle', async () => {
  const { server, comeTo, open } = start()
  await comeTo('home')
  server.isAway = true
  await expect(comeTo('wrong')).rejects.toThrow('not reached')
  expect(open().uid).toBe('user 1')
  server.isAway = false
  expect(await comeTo('home')).toBe('user 1')
})

it('is the phone’s present user in every tab when the browser has deleted what was stored', async () => {
  const { kept, open } = start()
  const tokenOf = (session: Session) => session.withToken(async (token) => token)
  const [old, other] = [open(), open()]
  expect(await tokenOf(old)).toBe('home: user 1')
  await other.switchToAnonymous()
  kept.clear()
  expect(await tokenOf(old)).toBe('home: user 2')
  expect(await tokenOf(other)).toBe('home: user 2')
})
