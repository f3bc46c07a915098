import { once } from 'node:events'
import { createConnection, type Socket } from 'node:net'
import { expect, test } from 'vitest'
import type { HttpRequest } from './request'
import { listen, type ListenOptions } from './listen'
import { BufferResponse } from './buffer-response'

const operationOf = (request: HttpRequest) => String(request.readOperation().operation)

const defaultOptions: ListenOptions = {
  host: '127.0.0.1',
  port: 0,
  behindProxy: true,
  authorizeBody: ({ headers }) => ({ account: headers.get('authorization') ?? '', maxBodyBytes: 1_000_000 }),
  maxAccountBytes: 1_000_000,
  handle: async (request) => new Response(String(operationOf(request).length)),
}

async function connect(port: number, text: string, onClose = () => {}): Promise<Socket> {
  const socket = createConnection(port, '127.0.0.1')
  socket.on('error', () => socket.destroy()).on('close', onClose)
  await new Promise<void>((resolve) => socket.write(text, () => resolve()))
  return socket
}
const requestHead = (size: number, headers = '') =>
  `POST / HTTP/1.1\r\nHost: a\r\nContent-Length: ${size}\r\n${headers}\r\n`
/** The beginning of a request with a chunked body, whose total size the server can't know. */
const chunkedRequest = (size: number, headers = '') =>
  `POST / HTTP/1.1\r\nHost: a\r\nTransfer-Encoding: chunked\r\n${headers}\r\nfffff\r\n${'x'.repeat(size)}`

test('limits the memory of uploads by disconnecting clients that stop sending', async () => {
  const listener = await listen(defaultOptions)
  let closedCount = 0
  const sendPart = () => connect(listener.port, chunkedRequest(400_000), () => closedCount++)
  await Promise.all([1, 2, 3, 4].map(sendPart))
  await expect.poll(() => closedCount).toBe(2)
  const url = `http://127.0.0.1:${listener.port}`
  const response = await fetch(url, { method: 'POST', body: 'x'.repeat(900_000) })
  expect(await response.text()).toBe('900000')
  await expect.poll(() => closedCount).toBe(4)
  await listener.close()
})

test('disconnects clients that send every byte separately', async () => {
  const listener = await listen(defaultOptions)
  for (const method of ['POST', 'GET']) {
    const head = `${method} / HTTP/1.1\r\nHost: a\r\nTransfer-Encoding: chunked\r\n\r\n`
    let isClosed = false
    const socket = await connect(listener.port, head, () => (isClosed = true))
    socket.setNoDelay()
    for (let i = 0; i < 5000 && !socket.destroyed; i++) {
      socket.write('1\r\nx\r\n')
      // Node 26 merges bytes that arrive together, so the server reads each before the next is sent.
      await new Promise(setImmediate)
    }
    await expect.poll(() => isClosed, { message: method }).toBe(true)
  }
  await listener.close()
})

test('accepts all photos of a school class that uploads them at the same time from one address', async () => {
  const listener = await listen(defaultOptions)
  const send = async (_: unknown, account: number) => {
    const socket = await connect(listener.port, requestHead(300_000, `Authorization: ${account}\r\n`))
    const received = once(socket, 'data')
    for (let i = 0; i < 10; i++) {
      socket.write('x'.repeat(30_000))
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    const [text] = await received
    socket.destroy()
    return String(text).slice(9, 12)
  }
  const statuses = await Promise.all(Array.from({ length: 15 }, send))
  expect(statuses).toEqual(statuses.map(() => '200'))
  await listener.close()
})

test('accepts photos of others while one client sends a lot and reads no responses', async () => {
  const handle = async (request: HttpRequest) => new Response('x'.repeat(Number(operationOf(request)) || 1))
  const listener = await listen({ ...defaultOptions, maxAccountBytes: 5_000_000, handle })
  const sockets: Socket[] = []
  for (let i = 0; i < 80; i++) {
    const senderHeaders = `X-Forwarded-For: 1.2.3.4\r\nAuthorization: ${i % 40}\r\n`
    const request = i % 2 ? chunkedRequest(250_000, senderHeaders) : `${requestHead(6, senderHeaders)}250000`
    sockets.push((await connect(listener.port, request)).pause())
  }
  const send = (headers: Record<string, string>) =>
    fetch(`http://127.0.0.1:${listener.port}`, { method: 'POST', headers, body: 'x'.repeat(300_000) })
  for (let i = 0; i < 5; i++) {
    expect((await send({ 'x-forwarded-for': '5.6.7.8' })).status, 'another address').toBe(200)
    expect(
      (await send({ 'x-forwarded-for': '1.2.3.4', authorization: 'me' })).status,
      'the same address',
    ).toBe(200)
  }
  for (const socket of sockets) socket.destroy()
  await listener.close()
})

test('limits the memory of responses by disconnecting clients that do not read them', async () => {
  const size = 8_000_000
  const handle = async () => new Response('x'.repeat(size))
  const listener = await listen({ ...defaultOptions, maxAccountBytes: 5_000_000, handle })
  const request = async () => (await connect(listener.port, `${requestHead(1)}1`)).pause()
  const sockets = await Promise.all(Array.from({ length: 12 }, request))
  await new Promise((resolve) => setTimeout(resolve, 500))
  const readAll = async (socket: Socket) => {
    socket.on('data', () => socket.bytesRead > size && socket.destroy()).resume()
    if (!socket.closed) await once(socket, 'close')
    return socket.bytesRead > size
  }
  const areComplete = await Promise.all(sockets.map(readAll))
  expect(areComplete.filter(Boolean).length).toBeLessThan(5)
  await listener.close()
})

test.each([
  { who: 'another household', address: '5.6.7.8', uploads: 24, sentBytes: 130_000 },
  { who: 'the same household', address: '2001:db8:0:1200::', uploads: 6, sentBytes: 0 },
])(
  'slow uploads from all networks of one household do not delay a photo from $who',
  async ({ address, uploads, sentBytes }) => {
    const listener = await listen(defaultOptions)
    const startUpload = (_: unknown, network: number) => {
      const senderHeaders = `X-Forwarded-For: 2001:db8:0:${(0x1200 + network).toString(16)}::\r\nAuthorization: ${network}\r\n`
      return connect(listener.port, requestHead(300_000, senderHeaders) + 'x'.repeat(sentBytes))
    }
    const sockets = await Promise.all(Array.from({ length: uploads }, startUpload))
    const sending = setInterval(() => sockets.forEach((socket) => socket.write('x'.repeat(200))), 200)
    const headers = { 'x-forwarded-for': address, authorization: 'me' }
    const url = `http://127.0.0.1:${listener.port}`
    const signal = AbortSignal.timeout(10_000)
    const response = await fetch(url, { method: 'POST', headers, body: 'x'.repeat(300_000), signal })
    expect(await response.text()).toBe('300000')
    clearInterval(sending)
    for (const socket of sockets) socket.destroy()
    await listener.close()
  },
)

test('creates the responses of a connection one after the other, as the client reads them', async () => {
  let handledCount = 0
  const video = Buffer.alloc(20_000_000)
  const listener = await listen({
    ...defaultOptions,
    handle: async () => (handledCount++, new BufferResponse(video, {})),
  })
  const rawRequest = 'GET / HTTP/1.1\r\nHost: a\r\n\r\n'
  const socket = (await connect(listener.port, rawRequest.repeat(5))).pause()
  await expect.poll(() => handledCount).toBe(1)
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(handledCount).toBe(1)
  let receivedBytes = 0
  socket.on('data', (chunk) => (receivedBytes += chunk.length)).resume()
  await expect.poll(() => receivedBytes, { timeout: 30_000 }).toBeGreaterThan(5 * video.length)
  expect(handledCount).toBe(5)
  socket.destroy()

  await once(await connect(listener.port, rawRequest.repeat(1000)), 'close')
  expect(handledCount).toBeLessThan(8)
  await listener.close()
})

test('sends all cookies of a response', async () => {
  const headers: [string, string][] = [
    ['Set-Cookie', 'a=1'],
    ['Set-Cookie', 'b=2'],
  ]
  const listener = await listen({ ...defaultOptions, handle: async () => new Response(null, { headers }) })
  const response = await fetch(`http://127.0.0.1:${listener.port}`)
  expect(response.headers.getSetCookie()).toEqual(['a=1', 'b=2'])
  await listener.close()
})

test('cancels an event stream as soon as the client disconnects', async () => {
  let isCancelled = false
  const headers = { 'Content-Type': 'text/event-stream' }
  const createStream = () =>
    new ReadableStream<Uint8Array>({
      start: (controller) => controller.enqueue(Buffer.from('retry: 3000\n\n')),
      cancel: () => void (isCancelled = true),
    })
  const listener = await listen({
    ...defaultOptions,
    handle: async () => new Response(createStream(), { headers }),
  })
  const socket = await connect(listener.port, 'GET / HTTP/1.1\r\nHost: a\r\n\r\n')
  await once(socket, 'data')
  socket.destroy()
  await expect.poll(() => isCancelled).toBe(true)
  await listener.close()
})
