import { spawn, type ChildProcess } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createConnection } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { GetCollectionFeed } from '../src/features/collection/operations.generated'
import { TogglePomFavorite, UpdatePoMUserSetCount } from '../src/features/ideas/operations.generated'
import { world } from './bricks/world'
import { Client, startTestServer, type TestServer } from './testing/test-server'

const idea = [...world().ideas.values()].find(({ type }) => type === 'pom_set')!

const nested = (depth: number) =>
  `{ user { rbr_sets(first: 1) { edges { ${'child_buildables { ... on POMSet { '.repeat(depth)}id${' } }'.repeat(depth)} } } } }`
const search = (first: number | null, after = '') =>
  `{ part_search(first: ${first}, after: "${after}") { totalCount edges { part_num } pageInfo { endCursor } } }`

describe('a running server', () => {
  let server: TestServer
  let client: Client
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
  const codeFor = async (token: string) => {
    const { errors } = await new Client(server.url, token).send('{ user { id } }')
    return errors?.[0]?.extensions?.code
  }

  test('takes only tokens that it signed, for as long as they last', async () => {
    const session = (await (await post('/auth/anonymous')).json()) as Record<string, string>
    const token = session.token!
    expect(await codeFor(token)).toBeUndefined()
    const [head, claims, signature] = token.split('.') as [string, string, string]
    const other = Buffer.from(claims, 'base64url')
      .toString()
      .replace(/"exp":\d+/, '"exp":9999999999')
    for (const wrong of [
      '',
      'x',
      'a.b.c',
      `${head}.${claims}.${'é'.repeat(signature!.length)}`,
      `${head}.${Buffer.from(other).toString('base64url')}.${signature}`,
    ])
      expect(await codeFor(wrong)).toBe('UNRECOGNIZED_USER_IDENTIFIER')

    await post('/test/expire-tokens')
    expect(await codeFor(token)).toBe('FIREBASE_TOKEN_EXPIRED')
    const answer = await post('/auth/refresh', { refresh_token: session.refresh_token })
    const renewed = ((await answer.json()) as Record<string, string>).token!
    expect(await codeFor(renewed)).toBeUndefined()
    expect((await post('/auth/refresh', { refresh_token: 'guess' })).status).toBe(401)

    const headers = { authorization: `Bearer ${renewed}` }
    expect((await fetch(`${server.url}/auth/account`, { method: 'DELETE', headers })).status).toBe(204)
    expect(await codeFor(renewed)).toBe('UNRECOGNIZED_USER_IDENTIFIER')
    expect((await post('/auth/refresh', { refresh_token: session.refresh_token })).status).toBe(401)
    client = await server.signIn()
  })

  test.each([
    ['endless nesting', nested(40), 'TOO_COMPLEX'],
    [
      'thousands of aliases',
      `{ ${Array.from({ length: 2000 }, (_, i) => `a${i}: __typename`).join(' ')} }`,
      'TOO_COMPLEX',
    ],
    [
      'a fragment within itself',
      'query { ...A } fragment A on Query { user { id } ...A }',
      'GRAPHQL_VALIDATION_FAILED',
    ],
    ['no GraphQL', '{ user { ', 'GRAPHQL_PARSE_FAILED'],
    ['a negative page', search(-1), 'BAD_USER_INPUT'],
    ['a cursor of nobody', search(5, 'nonsense'), 'BAD_USER_INPUT'],
    [
      'a cursor of another list',
      search(5, Buffer.from('["posts","2026",1]').toString('base64url')),
      'BAD_USER_INPUT',
    ],
    ['an idea that does not exist', '{ pom_buildable(buildable_id: "no") { id } }', 'NOT_FOUND'],
  ])('answers %s with a clear error', async (_name, query, code) => {
    const { errors } = await client.send(query)
    expect(errors?.[0]?.extensions?.code).toBe(code)
    expect(JSON.stringify(errors)).not.toMatch(/node_modules|\.ts|stack/)
  })

  test('pages through a list without gaps, and tells its length alone', async () => {
    type Found = {
      part_search: { totalCount: number; edges: { part_num: string }[]; pageInfo: { endCursor: string } }
    }
    const read = async (first: number | null, after?: string) =>
      ((await client.send(search(first, after))).data as Found).part_search
    const all = await read(null)
    expect(all.edges).toHaveLength(world().parts.size)
    expect(await read(0)).toMatchObject({ totalCount: world().parts.size, edges: [] })
    const start = await read(100)
    const rest = await read(2_000_000_000, start.pageInfo.endCursor)
    expect([...start.edges, ...rest.edges]).toEqual(all.edges)
  })

  test('gives pictures in the asked width and no other files', async () => {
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

  test('refuses what is too large and goes on', async () => {
    const answer = await post('/auth/refresh', { refresh_token: 'x'.repeat(100_000) })
    expect(answer.status).toBe(413)
    expect(await codeFor(client.token)).toBeUndefined()
  })

  test('serves the built app, its own pages and nothing beside it', async () => {
    const app = join(server.dataFolder, 'app')
    mkdirSync(join(app, 'assets'), { recursive: true })
    writeFileSync(join(app, 'index.html'), '<title>App</title>')
    writeFileSync(join(app, 'assets/a.js'), 'run()')
    expect(await (await fetch(`${server.url}/workshop`)).text()).toContain('App')
    const headers = { 'accept-encoding': 'gzip, br' }
    const script = await fetch(`${server.url}/assets/a.js`, { headers })
    expect(await script.text()).toBe('run()')
    expect(script.headers.get('content-encoding')).toBe('br')
    expect((await fetch(`${server.url}/assets/b.js`)).status).toBe(404)
    expect(await rawRequest(server.port, '/../token.key')).toMatch(/^HTTP\/1.1 404/)
    expect(await rawRequest(server.port, '/..%2ftoken.key')).toMatch(/^HTTP\/1.1 404/)
  })

  test('fails or waits when a test asks for it', async () => {
    await post('/test/faults', { operation: 'TogglePomFavorite', code: 'OUT_OF_ORDER', times: 1 })
    await expect(client.ask(TogglePomFavorite, { id: idea.id })).rejects.toThrow('OUT_OF_ORDER')
    expect(await client.ask(TogglePomFavorite, { id: idea.id })).toMatchObject({
      toggle_pom_favorite: { in_favorite: true },
    })
  })
})

test('loses nothing that it answered when it is killed in the middle of writing', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'server-kill-'))
  let running = await startProcess(folder)
  const { token } = (await (await fetch(`${running.url}/auth/anonymous`, { method: 'POST' })).json()) as {
    token: string
  }
  const setNumber = idea.set!.number
  for (let round = 1; round <= 3; round++) {
    const client = new Client(running.url, token)
    let kept = 0
    const killed = new Promise((resolve) => running.process.once('exit', resolve))
    try {
      for (;;) {
        const next = (kept % 100) + 1
        await client.ask(UpdatePoMUserSetCount, { set_num: setNumber, set_count: next })
        if (!kept) setTimeout(() => running.process.kill('SIGKILL'), 100 * round)
        kept = next
      }
    } catch {
      await killed
    }
    running = await startProcess(folder)
    const { user } = await new Client(running.url, token).ask(GetCollectionFeed, {
      cursor: '',
      limit: 1,
      width: 300,
    })
    const found = user!.rbr_sets!.edges![0]!.user_inventory_count!
    // The last request may have been kept without its answer getting through.
    expect([kept, (kept % 100) + 1]).toContain(found)
  }
  running.process.kill('SIGTERM')
  await new Promise((resolve) => running.process.once('exit', resolve))
  rmSync(folder, { recursive: true, force: true })
}, 180_000)

async function startProcess(folder: string): Promise<{ process: ChildProcess; url: string }> {
  const child = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...process.env, PORT: '0', DATA_DIR: folder },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const url = await new Promise<string>((resolve, reject) => {
    child.stdout.on('data', (text: Buffer) => {
      const ready = /Ready: (\S+)/.exec(text.toString())
      if (ready) resolve(ready[1]!)
    })
    child.once('exit', () => reject(new Error('The server did not start')))
  })
  return { process: child, url }
}

/** Unlike `fetch`, it sends the address as it is. */
function rawRequest(port: number, path: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const socket = createConnection(port, '127.0.0.1', () => {
      socket.write(`GET ${path} HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n`)
    })
    let answer = ''
    socket.on('data', (data) => (answer += data.toString()))
    socket.on('end', () => resolve(answer))
    socket.on('error', reject)
  })
}
