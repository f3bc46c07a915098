import { once } from 'node:events'
import { createConnection, type Socket } from 'node:net'
import { expect, test } from 'vitest'
import type { HttpRequest } from './request'
import { listen, type ListenOptions } from './listen'
import { BufferResponse } from './buffer-response'

const bodyOf = (request: HttpRequest) => String(request.readOperation().operation)

const usual: ListenOptions = {
  host: '127.0.0.1',
  port: 0,
  behindProxy: true,
  authorizeBody: ({ headers }) => ({ account: headers.get('authorization') ?? '', limit: 1_000_000 }),
  maxAccountBytes: 1_000_000,
  handle: async (request) => new Response(String(bodyOf(request).length)),
}

/** `onClose` is called when either side closes the connection. */
async function connect(port: number, text: string, onClose = () => {}): Promise<Socket> {
  const socket = createConnection(port, '127.0.0.1')
  socket.on('error', () => socket.destroy()).on('close', onClose)
  await new Promise<void>((resolve) => socket.write(text, () => resolve()))
  return socket
}
const post = (size: number, headers = '') =>
  `POST / HTTP/1.1\r\nHost: a\r\nContent-Length: ${size}\r\n${headers}\r\n`
/** Starts a chunked body, whose total size is unknown. */
const half = (size: number, headers = '') =>
  `POST / HTTP/1.1\r\nHost: a\r\nTransfer-Encoding: chunked\r\n${headers}\r\nfffff\r\n${'x'.repeat(size)}`

test('holds only so much of what is sent: who falls silent has to go', async () => {
  const listener = await listen(usual)
  let gone = 0
  const sendHalf = () => connect(listener.port, half(400_000), () => gone++)
  await Promise.all([1, 2, 3, 4].map(sendHalf))
  await expect.poll(() => gone).toBe(2)
  const url = `http://127.0.0.1:${listener.port}`
  const answer = await fetch(url, { method: 'POST', body: 'x'.repeat(900_000) })
  expect(await answer.text()).toBe('900000')
  await expect.poll(() => gone).toBe(4)
  await listener.close()
})

test('goes on without those who send each byte by itself', async () => {
  const listener = await listen(usual)
  for (const method of ['POST', 'GET']) {
    const begin = `${method} / HTTP/1.1\r\nHost: a\r\nTransfer-Encoding: chunked\r\n\r\n`
    let isGone = false
    await connect(listener.port, begin + '1\r\nx\r\n'.repeat(5000), () => (isGone = true))
    await expect.poll(() => isGone, { message: method }).toBe(true)
  }
  await listener.close()
})

test('loses no photo of a class that sends them all at once, from one address', async () => {
  const listener = await listen(usual)
  const send = async (_: unknown, phone: number) => {
    const socket = await connect(listener.port, post(300_000, `Authorization: ${phone}\r\n`))
    const answer = once(socket, 'data')
    for (let i = 0; i < 10; i++) {
      socket.write('x'.repeat(30_000))
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    const [text] = await answer
    socket.destroy()
    return String(text).slice(9, 12)
  }
  const answers = await Promise.all(Array.from({ length: 15 }, send))
  expect(answers).toEqual(answers.map(() => '200'))
  await listener.close()
})

test('has room for a photo of others, however much one visitor sends and leaves unread', async () => {
  const answer = async (request: HttpRequest) => new Response('x'.repeat(Number(bodyOf(request)) || 1))
  const listener = await listen({ ...usual, maxAccountBytes: 5_000_000, handle: answer })
  const sockets: Socket[] = []
  for (let i = 0; i < 80; i++) {
    const from = `X-Forwarded-For: 1.2.3.4\r\nAuthorization: ${i % 40}\r\n`
    const sent = i % 2 ? half(250_000, from) : `${post(6, from)}250000`
    sockets.push((await connect(listener.port, sent)).pause())
  }
  const send = (headers: Record<string, string>) =>
    fetch(`http://127.0.0.1:${listener.port}`, { method: 'POST', headers, body: 'x'.repeat(300_000) })
  for (let i = 0; i < 5; i++) {
    expect((await send({ 'x-forwarded-for': '5.6.7.8' })).status, 'from elsewhere').toBe(200)
    expect((await send({ 'x-forwarded-for': '1.2.3.4', authorization: 'me' })).status, 'beside them').toBe(
      200,
    )
  }
  for (const socket of sockets) socket.destroy()
  await listener.close()
})

test.each([
  { who: 'a client elsewhere', address: '5.6.7.8', uploads: 24, sent: 130_000 },
  { who: 'a client beside them', address: '2001:db8:0:1200::', uploads: 6, sent: 0 },
])('slow uploads from all networks of one home keep no photo of $who waiting', async (given) => {
  const listener = await listen(usual)
  const connectSlowly = (_: unknown, network: number) => {
    const from = `X-Forwarded-For: 2001:db8:0:${(0x1200 + network).toString(16)}::\r\nAuthorization: ${network}\r\n`
    return connect(listener.port, post(300_000, from) + 'x'.repeat(given.sent))
  }
  const sockets = await Promise.all(Array.from({ length: given.uploads }, connectSlowly))
  const sending = setInterval(() => sockets.forEach((socket) => socket.write('x'.repeat(200))), 200)
  const headers = { 'x-forwarded-for': given.address, authorization: 'me' }
  const url = `http://127.0.0.1:${listener.port}`
  const signal = AbortSignal.timeout(10_000)
  const answer = await fetch(url, { method: 'POST', headers, body: 'x'.repeat(300_000), signal })
  expect(await answer.text()).toBe('300000')
  clearInterval(sending)
  for (const socket of sockets) socket.destroy()
  await listener.close()
})

test('makes the answers of a connection one after the other, as they are taken', async () => {
  let made = 0
  const film = Buffer.alloc(20_000_000)
  const listener = await listen({ ...usual, handle: async () => (made++, new BufferResponse(film, {})) })
  const ask = 'GET / HTTP/1.1\r\nHost: a\r\n\r\n'
  const socket = (await connect(listener.port, ask.repeat(5))).pause()
  await expect.poll(() => made).toBe(1)
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(made).toBe(1)
  let taken = 0
  socket.on('data', (piece) => (taken += piece.length)).resume()
  await expect.poll(() => taken, { timeout: 30_000 }).toBeGreaterThan(5 * film.length)
  expect(made).toBe(5)
  socket.destroy()

  await once(await connect(listener.port, ask.repeat(1000)), 'close')
  expect(made).toBeLessThan(8)
  await listener.close()
})

test('sends every cookie of an answer', async () => {
  const headers: [string, string][] = [
    ['Set-Cookie', 'a=1'],
    ['Set-Cookie', 'b=2'],
  ]
  const listener = await listen({ ...usual, handle: async () => new Response(null, { headers }) })
  const answer = await fetch(`http://127.0.0.1:${listener.port}`)
  expect(answer.headers.getSetCookie()).toEqual(['a=1', 'b=2'])
  await listener.close()
})

test('notices at once when somebody no longer listens to a line', async () => {
  let hasEnded = false
  const headers = { 'Content-Type': 'text/event-stream' }
  const line = () =>
    new ReadableStream<Uint8Array>({
      start: (controller) => controller.enqueue(Buffer.from('retry: 3000\n\n')),
      cancel: () => void (hasEnded = true),
    })
  const listener = await listen({ ...usual, handle: async () => new Response(line(), { headers }) })
  const socket = await connect(listener.port, 'GET / HTTP/1.1\r\nHost: a\r\n\r\n')
  await once(socket, 'data')
  socket.destroy()
  await expect.poll(() => hasEnded).toBe(true)
  await listener.close()
})
