import { createServer as createHttp, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { createServer as createHttps } from 'node:https'
import type { AddressInfo, Socket } from 'node:net'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import type { TLSSocket } from 'node:tls'
import { promisify } from 'node:util'
import { gzip, gzipSync } from 'node:zlib'
import { Turns } from '../turns'
import { readAddress } from './address'
import { contentPolicy } from './content-policy'
import { errorAnswer, HttpError } from './errors'
import { Held } from './held'
import { Incoming } from './incoming'
import { SharedAnswer } from './shared-answer'

export interface Listener {
  readonly port: number
  close(): Promise<void>
}

export interface ListenOptions {
  readonly host: string
  readonly port: number
  readonly certificate?: { readonly key: string; readonly cert: string }
  readonly behindProxy: boolean
  /** Who sends a request whose body has not come yet, '' for strangers, and how many bytes of it are kept. */
  readonly expect: (request: Incoming) => { readonly account: string; readonly limit: number }
  /** In bytes, for what one account has sent or not taken yet, see `Held`. */
  readonly mostHeld?: number
  readonly answer: (request: Incoming) => Promise<Response>
}

const ordinaryHeaders: [string, string][] = [
  ['X-Content-Type-Options', 'nosniff'],
  ['Referrer-Policy', 'strict-origin-when-cross-origin'],
  ['Content-Security-Policy', contentPolicy()],
]
/** In milliseconds: how long a request may go on when the server ends. */
const patience = 3000
/** In milliseconds: a little longer than the app waits for it. */
const longestUpload = 130_000
/** In milliseconds: how long an answer waits for somebody who takes nothing of it. */
const longestPause = 60_000
/** Two photos as large as they may be, which is what a phone sends at once. */
const usuallyHeld = 60 * 1024 * 1024
/** Browsers wait for an answer before they ask again on the same connection. */
const mostAhead = 10

export async function listen(options: ListenOptions): Promise<Listener> {
  const held = new Held(options.mostHeld ?? usuallyHeld)
  const connections = new WeakMap<Socket, { asked: number; last: Promise<void> }>()
  // One after the other: the answers of a connection go out in this order, and would fill the memory until they do.
  const handle = (incoming: IncomingMessage, outgoing: ServerResponse) => {
    const { socket } = incoming
    const connection = connections.get(socket) ?? { asked: 0, last: Promise.resolve() }
    connections.set(socket, connection)
    if (++connection.asked > mostAhead) return socket.destroy()
    connection.last = connection.last
      .then(() => (socket.destroyed ? undefined : serve(options, held, incoming, outgoing)))
      .finally(() => {
        held.free(incoming)
        connection.asked--
      })
  }
  const server: Server = options.certificate ? createHttps(options.certificate, handle) : createHttp(handle)
  // Longer than clients keep a connection that they don't use: none asks on one that is just being closed.
  server.keepAliveTimeout = 65_000
  server.requestTimeout = longestUpload
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(options.port, options.host, resolve)
  })
  // Such as too many connections at once: they end, the server goes on.
  server.on('error', (error) => console.error(error))
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeIdleConnections()
        setTimeout(() => server.closeAllConnections(), patience).unref()
      }),
  }
}

async function serve(
  options: ListenOptions,
  held: Held,
  incoming: IncomingMessage,
  outgoing: ServerResponse,
): Promise<void> {
  const isOver = new Promise((resolve) => outgoing.once('close', resolve))
  // What follows the question mark may be a secret.
  const asked = `${incoming.method} ${incoming.url?.split('?')[0]}`
  const sender = { address: readAddress(incoming, options.behindProxy), account: '' }
  let answer: Response
  try {
    let request = toIncoming(options, incoming, sender.address)
    if (hasBody(incoming)) {
      const { account, limit } = options.expect(request)
      sender.account = account
      request = request.with(await held.read(incoming, sender, limit))
    }
    await new Turns(sender).begin()
    answer = await options.answer(request)
  } catch (error) {
    // Nobody hears an answer before they have sent all.
    if (!incoming.complete) await held.read(incoming, sender, 0).catch(() => undefined)
    if (!incoming.complete) return
    answer = errorAnswer(error, asked)
  }
  try {
    await send(answer, incoming, outgoing, (size) => held.hold(incoming, sender, size))
    await isOver
  } catch (error) {
    console.error(`${asked}:`, error)
    outgoing.destroy()
  }
}

/** Without its body. */
function toIncoming(options: ListenOptions, incoming: IncomingMessage, from: string): Incoming {
  const host = incoming.headers.host ?? ''
  const isSecure =
    (incoming.socket as TLSSocket).encrypted ||
    (options.behindProxy && incoming.headers['x-forwarded-proto'] === 'https')
  const address = `http${isSecure ? 's' : ''}://${/^[\w.:[\]-]+$/.test(host) ? host : 'localhost'}${incoming.url}`
  if (!URL.canParse(address)) throw new HttpError(400, 'BAD_ADDRESS', 'The address is not well formed')
  const { headers } = incoming
  // `Headers` would read them all, and somebody may send a thousand.
  const get = (name: string) => headers[name.toLowerCase()]?.toString() ?? null
  return new Incoming(incoming.method!, new URL(address).href, { get }, from)
}

function hasBody({ headers }: IncomingMessage): boolean {
  return headers['transfer-encoding'] !== undefined || Number(headers['content-length']) > 0
}

/** In bytes: from when on packing is worth while, and from when on another thread does it sooner. */
const worthPacking = 4096
const worthAThread = 65_536
/** More effort saves hardly a byte of what we send. */
const packing = { level: 1, chunkSize: worthAThread }

function takesGzip(request: IncomingMessage): boolean {
  return /\bgzip\b/.test(String(request.headers['accept-encoding']))
}

function isText({ headers }: Response): boolean {
  return !headers.has('content-encoding') && /json|^text\//.test(headers.get('content-type') ?? '')
}

function pack(content: Buffer): Buffer | Promise<Buffer> {
  return content.length < worthAThread ? gzipSync(content, packing) : promisify(gzip)(content, packing)
}

/** `hold`: tells how many bytes wait until they are taken. */
async function send(
  answer: Response,
  incoming: IncomingMessage,
  outgoing: ServerResponse,
  hold: (size: number) => void,
): Promise<void> {
  for (const [name, value] of ordinaryHeaders) outgoing.setHeader(name, value)
  for (const [name, value] of answer.headers)
    outgoing.setHeader(name, name === 'set-cookie' ? answer.headers.getSetCookie() : value)
  if (answer.body && answer.headers.get('Content-Type') === 'text/event-stream') {
    hold(0)
    outgoing.setHeader('Connection', 'close')
    outgoing.writeHead(answer.status)
    // Ends with an error whenever the other side leaves.
    await pipeline(Readable.fromWeb(answer.body as ReadableStream), outgoing).catch(() => undefined)
    return
  }
  outgoing.setTimeout(longestPause)
  const shared = answer instanceof SharedAnswer ? answer.content : undefined
  const plain = shared ?? Buffer.from(await answer.arrayBuffer())
  const isPacked = plain.length > worthPacking && takesGzip(incoming) && isText(answer)
  const content = isPacked ? await pack(plain) : plain
  hold(shared ? 0 : content.length)
  if (isPacked) outgoing.setHeader('Content-Encoding', 'gzip')
  if (answer.status !== 204 && answer.status !== 304) outgoing.setHeader('Content-Length', content.length)
  outgoing.writeHead(answer.status)
  if (incoming.method === 'HEAD') outgoing.end()
  else if (shared) await pipeline(piecesOf(shared), outgoing).catch(() => undefined)
  else outgoing.end(content)
}

/** Each is copied only when the one before was taken. */
function* piecesOf(content: Buffer): Generator<Buffer> {
  for (let at = 0; at < content.length; at += worthAThread) yield content.subarray(at, at + worthAThread)
}
