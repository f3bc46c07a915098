import { createECDH, randomBytes, randomUUID } from 'node:crypto'
import { createServer } from 'node:http'
import { createRequire } from 'node:module'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ToggleFollowUser } from '../src/features/community/operations.generated'
import { UpdateRegistrationToken } from '../src/core/notifications/operations.generated'
import { startTestServer, type TestServer } from './testing/test-server'
import { resolvesToPrivateAddress } from './web-push'

/** Messages that the fake push service below has received, still encrypted. */
const received: { path: string; headers: NodeJS.Dict<string | string[]>; body: Buffer }[] = []
let status = 201
const service = createServer((request, response) => {
  const parts: Buffer[] = []
  request.on('data', (part: Buffer) => parts.push(part))
  request.on('end', () => {
    received.push({ path: request.url!, headers: request.headers, body: Buffer.concat(parts) })
    response.writeHead(status).end()
  })
})
/** Decrypts a message as browsers do. */
const { decrypt } = createRequire(import.meta.url)('http_ece') as {
  decrypt(body: Buffer, keys: object): Buffer
}
let server: TestServer

beforeAll(async () => {
  server = await startTestServer()
  await new Promise<void>((ready) => service.listen(0, '127.0.0.1', ready))
})
afterAll(async () => {
  service.close()
  await server.close()
})

test('recognises host names that resolve to private addresses', async () => {
  for (const name of [
    'localhost',
    '127.0.0.1',
    '10.1.2.3',
    '192.168.0.9',
    '::1',
    'fe80::1',
    '::ffff:10.0.0.1',
  ])
    expect(await resolvesToPrivateAddress(name), name).toBe(true)
  for (const name of ['8.8.8.8', '2001:4860:4860::8888'])
    expect(await resolvesToPrivateAddress(name), name).toBe(false)
})

test('a user whose app is closed gets a push message about a new follower, until they unsubscribe', async () => {
  const browser = createECDH('prime256v1')
  const p256dh = browser.generateKeys('base64url')
  const auth = randomBytes(16).toString('base64url')
  const phone = randomUUID()
  const endpoint = `http://127.0.0.1:${(service.address() as AddressInfo).port}/phone`
  const builder = await server.signIn()
  const register = (address?: object, device = phone) =>
    builder.request(UpdateRegistrationToken, {
      newToken: JSON.stringify({ device, language: 'de', ...(address && { address }) }),
    })
  await register({ endpoint, keys: { p256dh, auth } })
  const userId = await builder.readUserId()
  /** A new user follows, unfollows and follows again, which must send only one message. */
  const addFollower = async () => {
    const client = await server.signIn()
    for (let tap = 0; tap < 3; tap++) await client.request(ToggleFollowUser, { userId })
  }

  await addFollower()
  await expect.poll(() => received).toHaveLength(1)
  const [message] = received
  expect(message).toMatchObject({ path: '/phone', headers: { 'content-encoding': 'aes128gcm' } })
  expect(message!.headers.authorization).toContain(await (await fetch(`${server.url}/push/key`)).text())
  const read = decrypt(message!.body, { version: 'aes128gcm', privateKey: browser, authSecret: auth })
  expect(JSON.parse(read.toString())).toMatchObject({ notification: { body: 'folgt dir jetzt' } })

  // Status 410 means that the subscription has ended, so the server must delete it.
  status = 410
  await addFollower()
  await expect.poll(() => received).toHaveLength(2)
  await expect.poll(() => server.services.db.all('select * from push_devices')).toEqual([])

  await register({ endpoint, keys: { p256dh, auth } })
  await register()
  await addFollower()
  expect(received).toHaveLength(2)

  // The number of devices is limited, so that the server never sends requests to thousands of addresses.
  for (let i = 0; i < 12; i++) await register({ endpoint, keys: { p256dh, auth } }, randomUUID())
  expect(server.services.db.all('select * from push_devices')).toHaveLength(10)
  // Signing out deletes the phone's account.
  server.services.db.run('delete from accounts where user_id = ?', userId)
  expect(server.services.db.all('select * from push_devices')).toEqual([])
})
