import { createHash } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  statfsSync,
  writeFileSync,
} from 'node:fs'
import { createConnection } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { BlockUser, ToggleFollowUser } from '../src/features/community/operations.generated'
import { TogglePomFavorite } from '../src/features/ideas/operations.generated'
import { UpdatePomInstructionProgress } from '../src/features/instructions/operations.generated'
import { SaveUserCraft } from '../src/features/photo/operations.generated'
import { SavePuzzleSolution } from '../src/features/puzzles/operations.generated'
import { world, type Idea } from './bricks/world'
import { Limits } from './limits'
import { Database } from './store/database'
import { removeData } from './store/data-folder'
import type { Settings } from './settings'
import { TestClient, createPhoto, startTestServer, type TestServer } from './testing/test-server'

const longList = Array.from({ length: 4000 }, () => 0)
const idea = [...world().ideas.values()].find(({ type }) => type === 'pom_set')!
const pictureOptions = { buildable_id: idea.id, width: 327, recreateAvatar: false }

/** Repeats a field in the query, each time with another alias. */
const repeatField = (times: number, field: string, name = 'a') =>
  Array.from({ length: times }, (_, i) => `${name}${i}: ${field}`).join(' ')
const partSearch = (first: number | null, after = '') =>
  `{ part_search(first: ${first}, after: "${after}") { totalCount edges { part_num } pageInfo { endCursor } } }`

describe('a running server', () => {
  let server: TestServer
  let client: TestClient
  beforeAll(async () => {
    server = await startTestServer()
    client = await server.signIn()
  })
  afterAll(() => server.close())

  const post = (path: string, content?: unknown, token?: string) =>
    fetch(server.url + path, {
      method: 'POST',
      body: content === undefined ? undefined : JSON.stringify(content),
      headers: token ? { authorization: `Bearer ${token}` } : {},
    })
  const errorCodeOf = async (token: string) => {
    const { errors } = await new TestClient(server.url, token).sendQuery('{ user { id } }')
    return errors?.[0]?.extensions?.code
  }

  test('accepts only tokens that it has signed itself, until they expire', async () => {
    const session = (await (await post('/auth/anonymous')).json()) as Record<string, string>
    const token = session.token!
    expect(await errorCodeOf(token)).toBeUndefined()
    const [head, claims, signature] = token.split('.') as [string, string, string]
    const forgedClaims = Buffer.from(claims, 'base64url')
      .toString()
      .replace(/"exp":\d+/, '"exp":9999999999')
    for (const invalidToken of [
      '',
      'x',
      'a.b.c',
      `${head}.${claims}.${'é'.repeat(signature!.length)}`,
      `${head}.${Buffer.from(forgedClaims).toString('base64url')}.${signature}`,
    ])
      expect(await errorCodeOf(invalidToken)).toBe('UNRECOGNIZED_USER_IDENTIFIER')

    await post('/test/expire-tokens')
    expect(await errorCodeOf(token)).toBe('FIREBASE_TOKEN_EXPIRED')
    const response = await post('/auth/refresh', { refresh_token: session.refresh_token })
    const renewed = ((await response.json()) as Record<string, string>).token!
    expect(await errorCodeOf(renewed)).toBeUndefined()
    expect((await post('/auth/refresh', { refresh_token: 'guess' })).status).toBe(400)
    // The client needs this error code to renew its token and to send the photo again.
    const photo = await new TestClient(server.url, token).sendQuery('{ user { id } }', {
      photo: 'x'.repeat(1e6),
    })
    expect(photo.errors?.[0]?.extensions?.code).toBe('FIREBASE_TOKEN_EXPIRED')

    const crossSite = { method: 'POST', headers: { 'sec-fetch-site': 'cross-site' } }
    for (const path of ['anonymous', 'refresh'])
      expect((await fetch(`${server.url}/auth/${path}`, crossSite)).status).toBe(403)

    const headers = { authorization: `Bearer ${renewed}` }
    expect((await fetch(`${server.url}/auth/account`, { method: 'DELETE', headers })).status).toBe(204)
    expect(await errorCodeOf(renewed)).toBe('UNRECOGNIZED_USER_IDENTIFIER')
    const next = await post('/auth/refresh', { refresh_token: session.refresh_token })
    expect(((await next.json()) as Record<string, string>).uid).not.toBe(session.uid)
    client = await server.signIn()
  })

  test.each([
    [
      'nested lists without a page size',
      `{ rbr_stavlin_snb(first: 1000, match_threshold: 0) { edges { node { instruction { pages { edges { node {
        parts { ...A } } } } } } } } } fragment A on POMPart { ${repeatField(300, 'part_num')} }`,
      'TOO_COMPLEX',
    ],
    [
      'short lists with long names',
      `{ pom_part_catalog { categorized_results { parts { ${repeatField(60, 'part_num', 'a'.repeat(700))} } } } }`,
      'TOO_COMPLEX',
    ],
    [
      'a fragment that contains itself',
      'query { ...A } fragment A on Query { user { id } ...A }',
      'GRAPHQL_VALIDATION_FAILED',
    ],
    ['a long text', partSearch(5, 'x'.repeat(50_000)), 'TOO_COMPLEX'],
    ['megabytes of text', `{ user { id } } #${'x'.repeat(20_000_000)}`, 'TOO_COMPLEX'],
    ['invalid GraphQL', '{ user { ', 'GRAPHQL_PARSE_FAILED'],
    ['a negative page size', partSearch(-1), 'BAD_USER_INPUT'],
    ['an invalid cursor', partSearch(5, 'nonsense'), 'BAD_USER_INPUT'],
    [
      'a cursor of another list',
      partSearch(5, Buffer.from('["posts","2026",1]').toString('base64url')),
      'BAD_USER_INPUT',
    ],
    ['an idea that does not exist', '{ pom_buildable(buildable_id: "no") { id } }', 'NOT_FOUND'],
  ])('responds to %s with a clear error', async (_name, query, code) => {
    const { errors } = await client.sendQuery(query)
    expect(errors?.[0]?.extensions?.code).toBe(code)
    expect(JSON.stringify(errors)).not.toMatch(/node_modules|\.ts|stack/)
  })

  test('rejects variables with millions of values or a thousand levels before it processes them', async () => {
    const deepList = JSON.parse('['.repeat(1000) + ']'.repeat(1000)) as unknown
    for (const ids of [Array.from({ length: 100 }, () => longList), deepList]) {
      const { errors } = await client.sendQuery('{ user { id } }', { ids })
      expect(errors?.[0]?.extensions?.code).toBe('TOO_COMPLEX')
    }
  })

  test('does not repeat long inputs in its responses', async () => {
    const query =
      'query ($text: String!) { part_search(search_query: $text, first: 1) { pageInfo { endCursor } } }'
    const { errors } = await client.sendQuery(query, { text: `brick${' '.repeat(60_000)}` })
    expect(errors?.[0]?.extensions?.code).toBe('TOO_COMPLEX')
    const longNames = Array.from({ length: 60 }, () => ({ [`a${'x'.repeat(40_000)}`]: 1 }))
    const withUnknownFields =
      'mutation ($parts: [PoMScanPartInput!]) { update_pom_part(scan_id: "a", parts: $parts) { parts { id } } }'
    const valid = withUnknownFields.replace('parts { id }', 'parts { part_id }')
    for (const mutation of [withUnknownFields, valid])
      expect(JSON.stringify(await client.sendQuery(mutation, { parts: longNames })).length).toBeLessThan(
        100_000,
      )
  })

  test('accepts a large photo as Base64 text in the operation', async () => {
    const noise = { type: 'gaussian', mean: 128, sigma: 50 } as const
    const large = sharp({ create: { width: 900, height: 900, channels: 3, background: 'red', noise } })
    const image = (await large.jpeg().toBuffer()).toString('base64')
    expect(image.length).toBeGreaterThan(100_000)
    const { save_pom_user_craft } = await client.request(SaveUserCraft, { ...pictureOptions, image })
    expect(save_pom_user_craft?.craft?.media.main_image?.url).toBeTruthy()
  })

  test('responds to others while it creates a long response', async () => {
    const parts = `parts { ${repeatField(40, 'part_num')} }`
    const query = `{ rbr_stavlin_snb(first: 1000, match_threshold: 0) { edges { node { ${parts} } } } }`
    const finished: unknown[] = []
    const response = client.sendQuery(query).finally(() => finished.push(query))
    let others = 0
    for (; !finished.length; others++) await errorCodeOf(client.token)
    expect((await response).errors).toBeUndefined()
    expect(others).toBeGreaterThan(3)
  })

  test('stops creating a long response when the client disconnects', async () => {
    const getSizedPicture = vi.spyOn(server.services.pictures, 'getSizedPicture')
    onTestFinished(() => getSizedPicture.mockRestore())
    // The response takes many time slices. Within a single one the server can't notice that the client has
    // disconnected.
    const parts = `parts { ${repeatField(10, 'media { main_image(width: 64) { url } }')} }`
    const query = `{ rbr_stavlin_snb(first: 1000, match_threshold: 0) { edges { node { ${parts} } } } }`
    const start = performance.now()
    expect((await client.sendQuery(query)).errors).toBeUndefined()
    const durationMs = performance.now() - start
    const totalCalls = getSizedPicture.mock.calls.length
    getSizedPicture.mockClear()
    const abort = new AbortController()
    const response = client.post(query, {}, abort.signal)
    await expect.poll(() => getSizedPicture.mock.calls.length, { interval: 1 }).toBeGreaterThan(0)
    abort.abort()
    await expect(response).rejects.toThrow('aborted')
    await new Promise((resolve) => setTimeout(resolve, durationMs))
    expect(getSizedPicture.mock.calls.length).toBeLessThan(totalCalls / 2)
  })

  test('does not resize pictures for clients that have disconnected', async () => {
    const resizedFolder = join(server.dataFolder, 'resized')
    const names = readdirSync(new URL('pictures/ideas/', import.meta.url)).slice(0, 300)
    const urls = names.map((name) => `${server.url}/pictures/ideas/${name}?width=128`)
    const lastUrl = urls.pop()!
    const abort = new AbortController()
    const abandoned = urls.map((url) => fetch(url, { signal: abort.signal }))
    await expect.poll(() => readdirSync(resizedFolder).length, { interval: 1 }).toBeGreaterThan(0)
    abort.abort()
    await Promise.allSettled(abandoned)
    expect((await fetch(lastUrl)).status).toBe(200)
    expect(readdirSync(resizedFolder).length).toBeLessThan(urls.length / 2)
  })

  test('accepts only texts as ids', async () => {
    const query = 'query ($id: UUID!) { pom_buildable(buildable_id: $id) { id } }'
    const { errors } = await client.sendQuery(query, { id: { like: '%' } })
    expect(errors?.[0]?.message).toContain('non string value')
  })

  test('accepts lists with as many parts as a pile may have, but no more', async () => {
    const errorCodeFor = async (length: number) => {
      const parts = Array.from({ length }, () => null)
      const query =
        'mutation ($parts: [PoMScanPartInput]!) { update_pom_part(scan_id: "a", parts: $parts) { parts { part_id } } }'
      return (await client.sendQuery(query, { parts })).errors?.[0]?.extensions?.code
    }
    expect(await errorCodeFor(5000)).toBe('NOT_FOUND')
    expect(await errorCodeFor(5001)).toBe('TOO_COMPLEX')
  })

  test('reads a list in pages without gaps, or only its length', async () => {
    type Found = {
      part_search: { totalCount: number; edges: { part_num: string }[]; pageInfo: { endCursor: string } }
    }
    const read = async (first: number | null, after?: string) =>
      ((await client.sendQuery(partSearch(first, after))).data as Found).part_search
    const all = await read(null)
    expect(all.edges).toHaveLength(world().parts.size)
    expect(await read(0)).toMatchObject({ totalCount: world().parts.size, edges: [] })
    const start = await read(100)
    const rest = await read(2_000_000_000, start.pageInfo.endCursor)
    expect([...start.edges, ...rest.edges]).toEqual(all.edges)
  })

  test('serves pictures in the requested width, but no other files', async () => {
    const picture = await fetch(`${server.url}/pictures/${idea.picture}?width=200`)
    expect(picture.headers.get('content-type')).toBe('image/webp')
    expect(picture.headers.get('cache-control')).toContain('immutable')
    expect(picture.headers.get('access-control-allow-origin')).toBe('*')
    for (const path of [
      '/pictures/../context.ts',
      '/pictures/%2e%2e%2fcontext.ts',
      '/pictures/photos/..%2f..%2ftoken.key',
    ])
      expect(await rawRequest(server.port, path)).toMatch(/^HTTP\/1.1 404/)
  })

  test('saves resized pictures again after their folder was deleted or a power cut has emptied them', async () => {
    const folder = join(server.dataFolder, 'resized')
    const read = async () =>
      (await (await fetch(`${server.url}/pictures/${idea.picture}?width=300`)).arrayBuffer()).byteLength
    rmSync(folder, { recursive: true, force: true })
    const size = await read()
    const [name] = readdirSync(folder) as [string]
    writeFileSync(join(folder, name), '')
    expect(await read()).toBe(size)
    expect(statSync(join(folder, name)).size).toBe(size)
  })

  test('rejects large and unknown requests, and keeps running', async () => {
    const response = await post('/auth/refresh', { refresh_token: 'x'.repeat(100_000) })
    expect(response.status).toBe(413)
    // Requests without a matching route must get a response too, even if their body is large.
    expect((await post('/remote-config', 'x'.repeat(100_000))).status).toBe(405)
    expect((await post('/no/where', 'x')).status).toBe(404)
    expect(await errorCodeOf(client.token)).toBeUndefined()
  })

  test('serves the built app and its pages, but no files outside of it', async () => {
    const app = join(server.dataFolder, 'app')
    mkdirSync(join(app, 'assets'), { recursive: true })
    writeFileSync(join(app, 'index.html'), '<title>App</title><script>start()</script>')
    writeFileSync(join(app, 'assets/a.js'), 'run()')
    expect(await (await fetch(`${server.url}/workshop`)).text()).toContain('App')
    const hash = createHash('sha256').update('start()').digest('base64')
    const policy = (await fetch(`${server.url}/workshop`)).headers.get('content-security-policy')
    expect(policy).toContain(`script-src 'self' 'sha256-${hash}';`)
    const indexFile = await fetch(`${server.url}/index.html`)
    expect(indexFile.headers.get('content-security-policy')).toBe(policy)
    const headers = { 'accept-encoding': 'gzip, br' }
    const script = await fetch(`${server.url}/assets/a.js`, { headers })
    expect(await script.text()).toBe('run()')
    expect(script.headers.get('content-encoding')).toBe('br')
    expect((await fetch(`${server.url}/assets/b.js`)).status).toBe(404)
    expect(await rawRequest(server.port, '/../token.key')).toMatch(/^HTTP\/1.1 404/)
    expect(await rawRequest(server.port, '/..%2ftoken.key')).toMatch(/^HTTP\/1.1 404/)
  })

  test('fails operations when a test has switched this on', async () => {
    await post('/test/faults', { operation: 'TogglePomFavorite', code: 'OUT_OF_ORDER', times: 1 })
    await expect(client.request(TogglePomFavorite, { id: idea.id })).rejects.toThrow('OUT_OF_ORDER')
    expect(await client.request(TogglePomFavorite, { id: idea.id })).toMatchObject({
      toggle_pom_favorite: { in_favorite: true },
    })
  })
})

test('rejects requests that exceed a limit or would fill the disk', async () => {
  const server = await startTestServer()
  const client = await server.signIn()
  const userId = await client.readUserId()
  mkdirSync(join(server.dataFolder, 'config'))
  const limit = (limits: object) =>
    writeFileSync(join(server.dataFolder, 'config/limits.json'), JSON.stringify(limits))
  const post = async () => client.request(SaveUserCraft, { ...pictureOptions, image: await createPhoto() })
  await post()
  limit({ posts: 2 })
  await post()
  await expect(post()).rejects.toThrow('TOO_MANY_REQUESTS')
  limit({ photoMegabytes: 0.001 })
  await expect(post()).rejects.toThrow('TOO_MANY_REQUESTS')
  limit({ freeMegabytes: 1e12 })
  await expect(post()).rejects.toThrow('NO_SPACE')
  const { id } = world().albums[0]!.puzzles[0]!
  const save = (clientHints?: string) =>
    client.request(SavePuzzleSolution, { puzzleId: id, clientHints, width: 327 })
  await expect(save('{}')).rejects.toThrow('NO_SPACE')
  await save()
  await expect((await server.signIn()).request(ToggleFollowUser, { userId })).rejects.toThrow('NO_SPACE')
  limit({ accounts: 3 })
  const signIn = async () => (await fetch(`${server.url}/auth/anonymous`, { method: 'POST' })).status
  expect([await signIn(), await signIn()]).toEqual([200, 429])
  await server.close()
})

/** The limits count per minute, hour and day. With the real clock, a new minute could begin during a test. */
const startedAt = new Date()
const fixedClock = () => startedAt

test('limits each account, so that a whole school can share one address', async () => {
  const limits = new Limits({ dataFolder: tmpdir(), testSwitches: false } as Settings, fixedClock)
  const pupil = (account: number | string) => ({ address: '1.2.3.4', account: String(account) })
  for (let number = 0; number < 1000; number++) {
    limits.limitAccounts('1.2.3.4')
    for (let times = 0; times < 2; times++) limits.limitPosts(pupil(number))
    limits.limitPhotos(pupil(number))
  }
  const sendManyBoxes = () => Array.from({ length: 1000 }, () => limits.limitBoxes(pupil('greedy')))
  expect(sendManyBoxes).toThrow('too often')
  const notifications = Array.from({ length: 500 }, (_, stranger) =>
    limits.mayNotify('ann', `${stranger} follows`),
  )
  expect(notifications.filter(Boolean)).toHaveLength(20)
  expect(() => limits.limitBoxes(pupil('other'))).not.toThrow()
})

test('limits the megabytes of photos from one address per day', () => {
  let hour = 0
  const settings = { dataFolder: tmpdir(), testSwitches: false } as Settings
  const limits = new Limits(settings, () => new Date(hour * 3_600_000))
  const send = (address = '1.2.3.4') => {
    const sender = { address, account: String(hour) }
    limits.limitPhotos(sender)
    limits.countPhotoSize(sender, 250_000_000)
  }
  for (; hour < 21; hour++) send()
  expect(send).toThrow('too often')
  expect(() => send('5.6.7.8')).not.toThrow()
  hour = 24
  expect(send).not.toThrow()
})

test('takes little memory for invented names that are used to sign in', () => {
  const limits = new Limits({ dataFolder: tmpdir(), testSwitches: false } as Settings, fixedClock)
  const signIn = (name: number) => limits.limitSignIns('1.2.3.4', String(name).padEnd(200, 'x'))
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc') as () => void
  const memory = () => (collect(), process.memoryUsage().heapUsed)
  const before = memory()
  for (let name = 0; name < 50_000; name++)
    try {
      signIn(name)
    } catch {
      // Fails for most names, because the address has made too many attempts.
    }
  expect(memory() - before).toBeLessThan(5_000_000)
  expect(() => signIn(0)).toThrow('too often')
})

const windowsReason =
  'Windows moves no open files, and SQLite closes a file only after its last statement was released'

test('the server refuses to start if its database is missing, but not if there are only settings', async (context) => {
  context.skip(process.platform === 'win32', windowsReason)
  const folder = mkdtempSync(join(tmpdir(), 'server-database-'))
  mkdirSync(join(folder, 'config'))
  writeFileSync(join(folder, 'certificate.pem'), 'of --phone')
  const start = () => startTestServer({}, folder)
  const first = await start()
  await (await first.signIn()).request(SaveUserCraft, { ...pictureOptions, image: await createPhoto() })
  await first.close()
  const databaseFile = join(folder, 'server.db')
  renameSync(databaseFile, `${databaseFile}.aside`)
  for (const name of ['token.key', 'push-keys.json', 'pictures/photos']) {
    // Simulates a copy of the database that was made on a full disk.
    if (name === 'push-keys.json') writeFileSync(databaseFile, '')
    // Simulates a copy of the database that was made while the server was running, without the write-ahead
    // log.
    if (name === 'pictures/photos') writeFileSync(databaseFile, Buffer.alloc(4096))
    await expect(start()).rejects.toThrow(`${name} is there. Put server.db back`)
    rmSync(join(folder, name), { recursive: true })
  }
  rmSync(databaseFile)
  await (await start()).close()
  rmSync(folder, { recursive: true, force: true })
})

test('photos that are missing in a restored database are kept for a month', async (context) => {
  context.skip(process.platform === 'win32', windowsReason)
  const folder = mkdtempSync(join(tmpdir(), 'server-photos-'))
  const databaseFile = join(folder, 'server.db')
  let clockOffsetMs = 0
  const start = () => startTestServer({ now: () => new Date(Date.now() + clockOffsetMs) }, folder)
  let server = await start()
  const { token } = await server.signIn()
  const post = async () => {
    const image = await createPhoto()
    const response = await new TestClient(server.url, token).request(SaveUserCraft, {
      ...pictureOptions,
      image,
    })
    const { id, media } = response.save_pom_user_craft!.craft!
    return { id, path: new URL(media.main_image!.url!).pathname.replace('/pictures/', '') }
  }
  const oldPost = await post()
  await server.close()
  copyFileSync(databaseFile, `${databaseFile}.older`)
  server = await start()
  const [newerPost, deletedPost] = [await post(), await post()]
  await server.close()
  renameSync(databaseFile, `${databaseFile}.newest`)
  const readStatuses = () =>
    Promise.all(
      [oldPost, newerPost, deletedPost].map(
        async ({ path }) => (await fetch(`${server.url}/pictures/${path}`)).status,
      ),
    )

  copyFileSync(`${databaseFile}.older`, databaseFile)
  server = await start()
  expect(await readStatuses()).toEqual([200, 404, 404])
  await server.close()

  renameSync(`${databaseFile}.newest`, databaseFile)
  const database = new Database(folder)
  database.run('delete from posts where id = ?', deletedPost.id!)
  database.close()
  server = await start()
  expect(await readStatuses()).toEqual([200, 200, 404])
  await server.close()
  const files = () =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) => name.endsWith('.jpg'))
  expect(files()).toHaveLength(2)

  // The restored database doesn't refer to the newer photo, which is therefore deleted after a month. The
  // folder "holidays" stays, because the server hasn't created it.
  copyFileSync(`${databaseFile}.older`, databaseFile)
  mkdirSync(join(folder, 'pictures/photos/holidays'))
  for (const days of [0, 29, 31]) {
    clockOffsetMs = days * 86_400_000
    await (await start()).close()
    expect(files()).toHaveLength(days > 30 ? 1 : 2)
  }
  expect(readdirSync(join(folder, 'pictures/photos'))).toContain('holidays')
  rmSync(folder, { recursive: true, force: true })
})

test('a reset removes only files of the server, and only while it is stopped', async (context) => {
  context.skip(process.platform === 'win32', windowsReason)
  const folder = mkdtempSync(join(tmpdir(), 'server-reset-'))
  const start = () => startTestServer({}, folder)
  const running = await start()
  expect(() => removeData(folder)).toThrow('Stop it first')
  await running.close()
  expect(removeData(folder)).toEqual([])
  expect(existsSync(folder)).toBe(false)

  await (await start()).close()
  const foreignFiles = ['config', 'holiday.jpg', 'pictures', 'server.db.old']
  for (const name of foreignFiles)
    writeFileSync(join(folder, name === 'pictures' ? 'pictures/holiday.jpg' : name), 'mine')
  writeFileSync(join(folder, 'server.db'), 'no database'.repeat(1000))
  expect(removeData(folder)).toEqual(foreignFiles)
  expect(readdirSync(folder)).toEqual(foreignFiles)
  expect(readdirSync(join(folder, 'pictures'))).toEqual(['holiday.jpg'])
  mkdirSync(join(folder, 'logs'))
  expect(() => removeData(folder)).toThrow('There is no server data in')
  expect(existsSync(join(folder, 'logs'))).toBe(true)
  rmSync(folder, { recursive: true, force: true })
})

/** Sends the path unchanged, which `fetch` would normalise. */
function rawRequest(port: number, path: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const socket = createConnection(port, '127.0.0.1', () => {
      socket.write(`GET ${path} HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n`)
    })
    let response = ''
    socket.on('data', (data) => (response += data.toString()))
    socket.on('end', () => resolve(response))
    socket.on('error', reject)
  })
}

test('on a nearly full disk users can still change what they have, and block up to 500 others a day', async () => {
  const server = await startTestServer()
  const client = await server.signIn()
  mkdirSync(join(server.dataFolder, 'config'))
  const reserveSpace = (freeMegabytes: number) =>
    writeFileSync(join(server.dataFolder, 'config/limits.json'), JSON.stringify({ freeMegabytes }))
  const [startedIdea, newIdea] = [...world().ideas.values()].filter(({ pages }) => pages.length > 2)
  const toggleFavourite = ({ id }: Idea) => client.request(TogglePomFavorite, { id })
  const build = ({ id }: Idea, pageNumber: number) =>
    client.request(UpdatePomInstructionProgress, { id, pageNumber })

  const { bavail, bsize } = statfsSync(server.dataFolder)
  reserveSpace((2 * bavail * bsize) / 1e6)
  await toggleFavourite(startedIdea!)
  await build(startedIdea!, 1)
  reserveSpace(1e12)
  await expect(toggleFavourite(newIdea!)).rejects.toThrow('NO_SPACE')
  await expect(build(newIdea!, 1)).rejects.toThrow('NO_SPACE')
  await toggleFavourite(startedIdea!)
  await build(startedIdea!, 2)

  const users = Array.from({ length: 501 }, (_, index) => String(7_000_000_000 + index))
  for (const id of users)
    server.services.db.run('insert into users (id, username, created_at) values (?1, ?1, ?1)', id)
  const block = (user_id: string) => client.request(BlockUser, { user_id })
  for (const id of users.slice(0, 500)) await block(id)
  await expect(block(users[500]!)).rejects.toThrow('TOO_MANY_REQUESTS')
  await block(users[0]!)
  await server.close()
})
