import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { memoryStorage, Preferences } from '../storage/preferences'
import { Session } from './session'

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

const day = 86_400_000

/** A phone, and a server that may be started on one folder or another. Each knows only those who came to it. */
function start() {
  const folders: Record<string, Set<string>> = { home: new Set(), wrong: new Set(), worse: new Set() }
  const server = { folder: 'home', users: 0, isAway: false, refreshes: Promise.resolve() }
  const preferences = new Preferences(memoryStorage())
  const fetch = async (address: RequestInfo | URL, request?: RequestInit) => {
    if (server.isAway) throw new TypeError('Failed to fetch')
    const known = folders[server.folder]!
    const { refresh_token } = JSON.parse(String(request?.body ?? '{}')) as { refresh_token?: string }
    const uid = refresh_token ?? `user ${++server.users}`
    if (refresh_token) await server.refreshes
    if (String(address).endsWith('refresh') && !known.has(uid))
      return Response.json({ error: { code: 'UNRECOGNIZED_USER_IDENTIFIER', message: '' } }, { status: 401 })
    known.add(uid)
    return Response.json({ uid, token: `${server.folder}: ${uid}`, refresh_token: uid, expires_in: 3600 })
  }
  const open = () => {
    const session = new Session('', preferences, fetch)
    session.onReplaced = (isBack) => void told.push(isBack)
    return session
  }
  const told: boolean[] = []
  /** Gives who the app is on a server that runs on this folder. */
  const comeTo = async (folder: string) => {
    server.folder = folder
    const session = open()
    const isRefused = (token: string) =>
      !token.startsWith(`${folder}: `) || !folders[folder]!.has(token.slice(folder.length + 2))
    await session.authorized(async (token) => token, isRefused)
    return session.uid
  }
  return { server, folders, told, open, comeTo }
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

it('forgets a user whom no server has known for a month', async () => {
  const { comeTo } = start()
  await comeTo('home')
  await comeTo('wrong')
  vi.setSystemTime(Date.now() + 29 * day)
  expect(await comeTo('home')).toBe('user 1')
  vi.setSystemTime(Date.now() + 31 * day)
  expect(await comeTo('wrong')).toBe('user 3')
})

it('becomes one with an earlier user whom the same server knows', async () => {
  const { folders, comeTo, open } = start()
  await comeTo('home')
  folders.home!.delete('user 1')
  await comeTo('home')
  // The right folder came back just before the new user was made.
  folders.home!.add('user 1')
  const session = open()
  await session.lookForEarlier()
  const merge = vi.fn(async () => {})
  await session.moveOn(merge)
  expect(merge).toHaveBeenCalledExactlyOnceWith('home: user 2', 'home: user 1')
  expect(session.uid).toBe('user 1')
  await session.lookForEarlier()
  expect(session.hasNext).toBe(false)
})

describe('while an earlier user is looked for', () => {
  async function startLooking() {
    const { server, folders, comeTo, open } = start()
    await comeTo('home')
    await comeTo('wrong')
    folders.wrong!.add('user 1')
    const session = open()
    let refresh = () => {}
    server.refreshes = new Promise((resolve) => (refresh = resolve))
    const looking = session.lookForEarlier()
    const found = () => {
      refresh()
      return looking
    }
    return { session, found }
  }

  it('gives nobody from before the place of who signs in', async () => {
    const { session, found } = await startLooking()
    await session.signIn('code', 'verifier')
    await found()
    await session.moveOn(async () => {})
    expect(session.uid).toBe('user 3')
    await session.lookForEarlier()
    expect(session.hasNext).toBe(true)
  })

  it.each([
    [
      'has signed in',
      (session: Session) => session.signIn('', '').then(() => session.moveOn(async () => {})),
    ],
    ['has taken the place of who left', (session: Session) => session.startAnew()],
  ])('makes nobody from before one with who %s', async (_who, change) => {
    const { session, found } = await startLooking()
    await change(session)
    await found()
    expect(session.hasNext).toBe(false)
  })
})

it('waits no longer for an earlier user whom the server has forgotten again', async () => {
  const { folders, comeTo, open } = start()
  await comeTo('home')
  await comeTo('wrong')
  folders.wrong!.add('user 1')
  const session = open()
  await session.lookForEarlier()
  folders.wrong!.delete('user 1')
  vi.setSystemTime(Date.now() + day)
  await expect(session.moveOn(async () => {})).rejects.toThrow()
  expect([session.uid, session.hasNext]).toEqual(['user 2', false])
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
