import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { GetJsonConfig } from '../../../src/core/api/operations.generated'
import { readServerSentEvents } from '../../../src/core/notifications/server-push'
import { MergeProfiles } from '../../../src/core/session/operations.generated'
import { GetStavlinBlockStatus } from '../../../src/core/settings/operations.generated'
import { ToggleFollowUser } from '../../../src/features/community/operations.generated'
import { colourFamilies, partGroups, world } from '../../bricks/world'
import { startTestServer, type TestClient, type TestServer } from '../../testing/test-server'
import { removeExpiredLogs, writeLog } from './log'

let server: TestServer
let client: TestClient
beforeAll(async () => {
  // Stops the clock: rate limits count requests per minute, and on a busy machine a new minute could begin
  // during a test.
  const now = new Date()
  server = await startTestServer({ now: () => now })
  client = await server.signIn()
  mkdirSync(join(server.dataFolder, 'config'))
})
afterAll(() => server.close())

const configure = (name: string, content: string) =>
  writeFileSync(join(server.dataFolder, 'config', `${name}.json`), content)

async function readDocument(configName: string): Promise<unknown> {
  const { json_config } = await client.request(GetJsonConfig, { configName })
  return json_config && JSON.parse(json_config)
}

const send = (path: string, content: unknown, token?: string) =>
  fetch(server.url + path, {
    method: 'POST',
    headers: token ? { authorization: `Bearer ${token}` } : {},
    body: JSON.stringify(content),
  })

const linesOf = (name: string) =>
  readFileSync(join(server.dataFolder, 'logs', `${name}.jsonl`), 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line) as Record<string, unknown>)

test('documents have the format that the app expects, and can be replaced by a file', async () => {
  expect(await readDocument('vurorevizi_color_scheme')).toEqual(
    colourFamilies.map((stavlin_color) => ({
      stavlin_color,
      rgb_code: [0, 1, 2].map(() => expect.any(Number)),
    })),
  )
  const previews = (await readDocument('pom_parts_categories_preview')) as Record<string, { parts: string[] }>
  expect(Object.keys(previews).toSorted()).toEqual(partGroups.toSorted())
  expect(await readDocument('bad_scan_config')).toMatchObject({
    multi_scan_parts_count: { min: 20, max: 250 },
  })
  expect(await readDocument('../token')).toBeNull()
  expect(await readDocument('constructor')).toBeNull()

  configure('bad_scan_config', '{"single_scan_angle":{"max":5}}')
  expect(await readDocument('bad_scan_config')).toEqual({ single_scan_angle: { max: 5 } })
  configure('bad_scan_config', 'half a fi')
  expect(await readDocument('bad_scan_config')).toMatchObject({ single_scan_angle: { max: 20 } })
})

async function checkVersion(buildNumber: number) {
  const response = await client.request(GetStavlinBlockStatus, { clientVersion: '1.0.0', buildNumber })
  return response.check_client_version
}

test('old versions can be blocked with a file', async () => {
  expect(await checkVersion(1)).toBeNull()
  configure('version-gate', '{"block_type":"UPDATE","title":"New","before_build":5}')
  expect(await checkVersion(4)).toMatchObject({ block_type: 'UPDATE', title: 'New', message: null })
  expect(await checkVersion(5)).toBeNull()
  // Build 0 isn't blocked: its age is unknown, so it may be the newest one.
  expect(await checkVersion(0)).toBeNull()
  configure('version-gate', '{"block_type":"DISABLE"}')
  expect(await checkVersion(0)).toMatchObject({ block_type: 'DISABLE' })
  configure('version-gate', '{"block_type":"NONSENSE"}')
  expect(await checkVersion(1)).toBeNull()
})

async function readRemoteValues(): Promise<unknown> {
  return (await fetch(`${server.url}/remote-config`)).json()
}

test('the remote configuration comes from a file, and contains the contact and the chat', async () => {
  const { contact } = server.services.settings
  expect(await readRemoteValues()).toEqual({ contact })
  configure('remote', '{"ftue_game_variation":"enabled"}')
  expect(await readRemoteValues()).toEqual({ contact, ftue_game_variation: 'enabled' })
  configure('community', '{"url":"https://example.org/chat"}')
  expect(await readRemoteValues()).toMatchObject({ chat: 'https://example.org/chat' })
})

test('events and crashes are logged with their sender, up to a limit', async () => {
  const event = { name: 'start_session', properties: { count: 1, source: 'x'.repeat(9000) } }
  const known = { photos: 2, email: 'ann@example.org', fcm_token: 'secret' }
  const batch = { events: [event], session: 's', user: known }
  expect((await send('/events', batch, client.token)).status).toBe(204)
  expect((await send('/crashes', { message: 'No sign-in\nyet', stack: 'at start' })).status).toBe(204)
  const userId = await client.readUserId()
  const written = linesOf('events').at(-1)
  expect(written).toMatchObject({ name: 'start_session', session: 's', userId })
  expect((written!.properties as { source: string }).source).toHaveLength(2000)
  expect(written!.user).toEqual({ photos: 2 })
  expect(linesOf('crashes')[0]).toMatchObject({ message: 'No sign-in\nyet' })

  expect((await send('/events', { events: [{ name: 1 }] })).status).toBe(400)
  expect((await send('/crashes', { message: 'x'.repeat(70_000) })).status).toBe(413)
  const responses = await Promise.all(
    Array.from({ length: 130 }, () => send('/crashes', { message: 'again' })),
  )
  expect(responses.at(-1)!.status).toBe(429)
  expect((await send('/events', { events: [event] }, client.token)).status).toBe(204)
})

test('events name ideas in English, whatever the language of the user', async () => {
  const idea = [...world().ideas.values()][0]!
  const builtIn = { idea_id: idea.id, idea_name: 'Ente' }
  const submitted = { idea_id: 'submitted', idea_name: 'Mein Boot' }
  const events = [builtIn, submitted].map((properties) => ({ name: 'idea_shown', properties }))
  expect((await send('/events', { events }, client.token)).status).toBe(204)
  const written = linesOf('events').slice(-2)
  expect(written.map(({ properties }) => properties)).toEqual([
    { ...builtIn, idea_name: idea.title },
    submitted,
  ])
})

test('full logs are replaced by new ones', () => {
  const entry = { received: '2027', text: 'x'.repeat(1024 * 1024) }
  for (let number = 0; number < 60; number++) writeLog(server.services, 'full', [entry])
  const files = readdirSync(join(server.dataFolder, 'logs')).filter((name) => name.startsWith('full'))
  expect(files.toSorted()).toEqual(['full.1.jsonl', 'full.2.jsonl', 'full.3.jsonl', 'full.jsonl'])
})

test('logs about users are deleted after three months, but survey results stay', () => {
  const daysFromNow = (count: number) => new Date(Date.now() + count * 86_400_000)
  const write = (name: string, day: number) =>
    writeLog(server.services, name, [{ received: daysFromNow(day).toISOString(), day }])
  for (const day of [0, 5, 10]) for (const name of ['kept', 'survey']) write(name, day)
  write('gone', 0)
  removeExpiredLogs({ ...server.services, now: () => daysFromNow(94) })
  expect(linesOf('kept').map(({ day }) => day)).toEqual([5, 10])
  expect(linesOf('survey')).toHaveLength(3)
  expect(readdirSync(join(server.dataFolder, 'logs'))).not.toContain('gone.jsonl')
})

test('logs about a user are deleted with the account, but reports stay', async () => {
  const [deleted, present] = await Promise.all([server.signIn(), server.signIn()])
  const [userId, other] = [await deleted.readUserId(), await present.readUserId()]
  const received = new Date().toISOString()
  const entries = [{ userId }, { userId: other }, { userId: other, properties: { user_id: userId } }, {}]
  for (const name of ['visits', 'reports'])
    writeLog(
      server.services,
      name,
      entries.map((entry) => ({ received, ...entry })),
    )
  await deleted.sendQuery('mutation { delete_account { success } }')
  removeExpiredLogs(server.services)
  expect(linesOf('visits')).toEqual([{ received, userId: other }, { received }])
  expect(linesOf('reports').slice(-4)).toHaveLength(4)
})

test('an open page is notified immediately of what others do, in its language', async () => {
  const client = await server.signIn()
  const userId = await client.readUserId()
  const listen = (token: string) =>
    fetch(`${server.url}/push?lang=de`, { headers: { authorization: `Bearer ${token}` } })
  expect((await listen('guess')).status).toBe(401)
  const messages = readServerSentEvents((await listen(client.token)).body!)
  const fan = await server.signIn()
  await fan.request(ToggleFollowUser, { userId })
  const { value } = await messages.next()
  expect(JSON.parse(value!)).toMatchObject({
    notification: { title: expect.stringMatching(/^@builder/) as string, body: 'folgt dir jetzt' },
    data: { deep_link: expect.stringMatching(/^stavlin:\/\/profile\/\d+$/) as string },
  })

  // After the user was merged into another one, the open page receives the messages to the remaining user.
  const tablet = await server.signIn()
  await tablet.request(MergeProfiles, { sourceToken: client.token, targetToken: tablet.token })
  const mergedId = await tablet.readUserId()
  await (await server.signIn()).request(ToggleFollowUser, { userId: mergedId })
  expect((await messages.next()).value).toContain('folgt dir jetzt')
  const headers = { authorization: `Bearer ${client.token}` }
  await fetch(`${server.url}/auth/account`, { method: 'DELETE', headers })
  expect((await messages.next()).done).toBe(true)
})

test('a browser with many open pages has connections left for requests', async () => {
  const headers = { authorization: `Bearer ${(await server.signIn()).token}` }
  const open = async () =>
    readServerSentEvents((await fetch(`${server.url}/push?device=mine`, { headers })).body!)
  const oldest = await open()
  for (const _ of [2, 3, 4]) await open()
  expect((await oldest.next()).done).toBe(true)
})
