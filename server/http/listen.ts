import { createServer as createHttp, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { createServer as createHttps } from 'node:https'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream/promises'
import type { TLSSocket } from 'node:tls'
import { promisify } from 'node:util'
import { gzip, gzipSync } from 'node:zlib'
import { addressHeader, readAddress } from './address'
import { Bodies } from './body'
import { contentPolicy } from './content-policy'
import { errorAnswer, HttpError } from './errors'

export interface Listener {
  readonly port: number
  close(): Promise<void>
}

export interface ListenOptions {
  readonly host: string
  readonly port: number
  readonly certificate?: { readonly key: string; readonly cert: string }
  readonly behindProxy: boolean
  /** In bytes, for a request whose body has not come yet. */
  readonly bodyLimit: (request: Request) => number
  /** In bytes, for the bodies of all requests that are not answered yet. */
  readonly mostHeld?: number
  readonly answer: (request: Request) => Promise<Response>
  /** Of a request that came without its body, as that was too large. */
  readonly answerTooLarge: (request: Request) => Promise<Response>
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
/** Some fifty photos. */
const usuallyHeld = 256 * 1024 * 1024

export async function listen(options: ListenOptions): Promise<Listener> {
  const bodies = new Bodies(options.mostHeld ?? usuallyHeld)
  const handle = (request: IncomingMessage, response: ServerResponse) => {
    void serve(options, bodies, request, response).finally(() => bodies.free(request))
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
  bodies: Bodies,
  incoming: IncomingMessage,
  outgoing: ServerResponse,
): Promise<void> {
  // What follows the question mark may be a secret.
  const asked = `${incoming.method} ${incoming.url?.split('?')[0]}`
  let answer: Response
  try {
    const { request, isTooLarge } = await toRequest(options, bodies, incoming)
    answer = await (isTooLarge ? options.answerTooLarge(request) : options.answer(request))
  } catch (error) {
    const hasGone = incoming.destroyed && !incoming.complete
    if (hasGone) return
    answer = errorAnswer(error, asked)
  }
  try {
    await send(answer, incoming, outgoing)
  } catch (error) {
    console.error(`${asked}:`, error)
    outgoing.destroy()
  }
}

async function toRequest(
  options: ListenOptions,
  bodies: Bodies,
  incoming: IncomingMessage,
): Promise<{ request: Request; isTooLarge: boolean }> {
  const method = incoming.method ?? 'GET'
  // Only those that look for holes send it, and `Request` does not know it.
  if (method === 'TRACE') throw new HttpError(405, 'METHOD_NOT_ALLOWED', 'This server does not take TRACE')
  const host = incoming.headers.host ?? ''
  const isSecure =
    (incoming.socket as TLSSocket).encrypted ||
    (options.behindProxy && incoming.headers['x-forwarded-proto'] === 'https')
  const address = `http${isSecure ? 's' : ''}://${/^[\w.:[\]-]+$/.test(host) ? host : 'localhost'}${incoming.url}`
  if (!URL.canParse(address)) throw new HttpError(400, 'BAD_ADDRESS', 'The address is not well formed')
  const url = new URL(address)
  const headers = new Headers()
  for (const [name, value] of Object.entries(incoming.headers))
    if (value !== undefined) headers.set(name, Array.isArray(value) ? value.join(', ') : value)
  headers.set(addressHeader, readAddress(incoming, options.behindProxy))
  const request = new Request(url, { method, headers })
  if (method === 'GET' || method === 'HEAD') return { request, isTooLarge: false }
  const body = await bodies.read(incoming, options.bodyLimit(request))
  return { request: new Request(url, { method, headers, body }), isTooLarge: body === null }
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

async function send(answer: Response, incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
  for (const [name, value] of ordinaryHeaders) outgoing.setHeader(name, value)
  for (const [name, value] of answer.headers) outgoing.setHeader(name, value)
  if (answer.body && answer.headers.get('Content-Type') === 'text/event-stream') {
    outgoing.setHeader('Connection', 'close')
    outgoing.writeHead(answer.status)
    // Ends with an error whenever the other side leaves.
    await pipeline(answer.body, outgoing).catch(() => undefined)
    return
  }
  const plain = Buffer.from(await answer.arrayBuffer())
  const isPacked = plain.length > worthPacking && takesGzip(incoming) && isText(answer)
  const content = isPacked ? await pack(plain) : plain
  if (isPacked) outgoing.setHeader('Content-Encoding', 'gzip')
  if (answer.status !== 204 && answer.status !== 304) outgoing.setHeader('Content-Length', content.length)
  outgoing.writeHead(answer.status)
  outgoing.end(incoming.method === 'HEAD' ? undefined : content)
}
