import { createServer as createHttp, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { createServer as createHttps } from 'node:https'
import type { AddressInfo, Socket } from 'node:net'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import type { TLSSocket } from 'node:tls'
import { promisify } from 'node:util'
import { gzip, gzipSync } from 'node:zlib'
import { TimeSlicedTask } from '../time-sliced-task'
import { readClientAddress } from './address'
import type { Certificate } from './certificate'
import { contentSecurityPolicy } from './content-security-policy'
import { errorResponse, HttpError } from './errors'
import { RequestMemory } from './request-memory'
import { HttpRequest } from './request'
import { BufferResponse } from './buffer-response'

interface Listener {
  readonly port: number
  close(): Promise<void>
}

export interface ListenOptions {
  readonly host: string
  readonly port: number
  /** Makes the server use HTTPS. */
  readonly certificate?: Certificate
  readonly behindProxy: boolean
  /**
   * Called before the body is read. Returns the sender's account, which is "" without a valid token, and the
   * maximum size of the body.
   */
  readonly authorizeBody: (request: HttpRequest) => {
    readonly account: string
    readonly maxBodyBytes: number
  }
  /** Memory for the requests and responses of one account, see `RequestMemory`. */
  readonly maxAccountBytes?: number
  readonly handle: (request: HttpRequest) => Promise<Response>
}

const defaultHeaders: [string, string][] = [
  ['X-Content-Type-Options', 'nosniff'],
  ['Referrer-Policy', 'strict-origin-when-cross-origin'],
  ['Content-Security-Policy', contentSecurityPolicy()],
]
/** How long pending requests may continue when the server shuts down. */
const shutdownTimeoutMs = 3000
/** Slightly longer than the app's own timeout, so that the app gives up first. */
const uploadTimeoutMs = 130_000
/** How long a response waits for a client that has stopped reading. */
const stalledResponseTimeoutMs = 60_000
/** Enough for two photos of the maximum size, which a phone may send at the same time. */
const defaultMaxAccountBytes = 60 * 1024 * 1024
/** Maximum number of pending requests on a connection. Browsers send only one at a time. */
const maxPipelinedRequests = 10

export async function listen(options: ListenOptions): Promise<Listener> {
  const requestMemory = new RequestMemory(options.maxAccountBytes ?? defaultMaxAccountBytes)
  const connections = new WeakMap<Socket, { pendingCount: number; lastResponse: Promise<void> }>()
  // The responses of a connection have to be sent in the order of its requests. They are created one after
  // the other, because all at once would fill the memory.
  const handle = (incoming: IncomingMessage, outgoing: ServerResponse) => {
    const { socket } = incoming
    const connection = connections.get(socket) ?? { pendingCount: 0, lastResponse: Promise.resolve() }
    connections.set(socket, connection)
    if (++connection.pendingCount > maxPipelinedRequests) return socket.destroy()
    connection.lastResponse = connection.lastResponse
      .then(() => (socket.destroyed ? undefined : serve(options, requestMemory, incoming, outgoing)))
      .finally(() => {
        requestMemory.release(incoming)
        connection.pendingCount--
      })
  }
  const server: Server = options.certificate ? createHttps(options.certificate, handle) : createHttp(handle)
  // Longer than clients keep idle connections open, so that no request arrives on a connection that is just
  // being closed.
  server.keepAliveTimeout = 65_000
  server.requestTimeout = uploadTimeoutMs
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(options.port, options.host, resolve)
  })
  // Errors such as too many open connections must not stop the server.
  server.on('error', (error) => console.error(error))
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve())
        server.closeIdleConnections()
        setTimeout(() => server.closeAllConnections(), shutdownTimeoutMs).unref()
      }),
  }
}

async function serve(
  options: ListenOptions,
  requestMemory: RequestMemory,
  incoming: IncomingMessage,
  outgoing: ServerResponse,
): Promise<void> {
  const connectionClosed = new Promise((resolve) => outgoing.once('close', resolve))
  // The query string may contain secrets, so it is not logged.
  const requestLine = `${incoming.method} ${incoming.url?.split('?')[0]}`
  const sender = { address: readClientAddress(incoming, options.behindProxy), account: '' }
  let response: Response
  try {
    let request = toHttpRequest(options, incoming, sender.address)
    if (hasBody(incoming)) {
      const { account, maxBodyBytes } = options.authorizeBody(request)
      sender.account = account
      request = request.withBody(await requestMemory.readBody(incoming, sender, maxBodyBytes))
    }
    await new TimeSlicedTask(sender).begin()
    response = await options.handle(request)
  } catch (error) {
    // Clients read the response only after sending the whole body, so the rest is read and discarded.
    if (!incoming.complete) await requestMemory.readBody(incoming, sender, 0).catch(() => undefined)
    if (!incoming.complete) return
    response = errorResponse(error, requestLine)
  }
  try {
    await send(response, incoming, outgoing, (size) => requestMemory.setUsage(incoming, sender, size))
    await connectionClosed
  } catch (error) {
    console.error(`${requestLine}:`, error)
    outgoing.destroy()
  }
}

/** Converts the request. Its body is read later. */
function toHttpRequest(
  options: ListenOptions,
  incoming: IncomingMessage,
  clientAddress: string,
): HttpRequest {
  const host = incoming.headers.host ?? ''
  const isSecure =
    (incoming.socket as TLSSocket).encrypted ||
    (options.behindProxy && incoming.headers['x-forwarded-proto'] === 'https')
  const url = `http${isSecure ? 's' : ''}://${/^[\w.:[\]-]{1,255}$/.test(host) ? host : 'localhost'}${incoming.url}`
  if (!URL.canParse(url)) throw new HttpError(400, 'BAD_ADDRESS', 'The address is invalid')
  const { headers } = incoming
  // Reads single headers, because `Headers` would process all of them, and a client may send a thousand.
  const get = (name: string) => headers[name.toLowerCase()]?.toString() ?? null
  return new HttpRequest(
    incoming.method!,
    new URL(url).href,
    { get },
    clientAddress,
    undefined,
    () => incoming.socket.destroyed,
  )
}

function hasBody({ headers }: IncomingMessage): boolean {
  return headers['transfer-encoding'] !== undefined || Number(headers['content-length']) > 0
}

/** Smaller responses are sent uncompressed. */
const minGzipBytes = 4096
const chunkBytes = 65_536
/** Higher levels make our responses hardly any smaller. */
const gzipOptions = { level: 1, chunkSize: chunkBytes }

function acceptsGzip(request: IncomingMessage): boolean {
  return /\bgzip\b/.test(String(request.headers['accept-encoding']))
}

function isText({ headers }: Response): boolean {
  return !headers.has('content-encoding') && /json|^text\//.test(headers.get('content-type') ?? '')
}

function compress(content: Buffer): Buffer | Promise<Buffer> {
  return content.length < chunkBytes ? gzipSync(content, gzipOptions) : promisify(gzip)(content, gzipOptions)
}

/**
 * Sends the response. `setUsage` records how many bytes stay in memory until the client has received them.
 */
async function send(
  response: Response,
  incoming: IncomingMessage,
  outgoing: ServerResponse,
  setUsage: (size: number) => void,
): Promise<void> {
  for (const [name, value] of defaultHeaders) outgoing.setHeader(name, value)
  for (const [name, value] of response.headers)
    outgoing.setHeader(name, name === 'set-cookie' ? response.headers.getSetCookie() : value)
  if (response.body && response.headers.get('Content-Type') === 'text/event-stream') {
    setUsage(0)
    outgoing.setHeader('Connection', 'close')
    outgoing.writeHead(response.status)
    // Fails whenever the client disconnects, which is how an event stream normally ends.
    await pipeline(Readable.fromWeb(response.body as ReadableStream), outgoing).catch(() => undefined)
    return
  }
  outgoing.setTimeout(stalledResponseTimeoutMs)
  const sharedContent = response instanceof BufferResponse ? response.content : undefined
  const uncompressed = sharedContent ?? Buffer.from(await response.arrayBuffer())
  const isCompressed = uncompressed.length > minGzipBytes && acceptsGzip(incoming) && isText(response)
  const content = isCompressed ? await compress(uncompressed) : uncompressed
  setUsage(sharedContent ? 0 : content.length)
  if (isCompressed) outgoing.setHeader('Content-Encoding', 'gzip')
  if (response.status !== 204 && response.status !== 304) outgoing.setHeader('Content-Length', content.length)
  outgoing.writeHead(response.status)
  if (incoming.method === 'HEAD') outgoing.end()
  else if (sharedContent) await pipeline(chunksOf(sharedContent), outgoing).catch(() => undefined)
  else outgoing.end(content)
}

/**
 * Splits the content into chunks. Writing copies the data, so without chunks the whole content would be in
 * memory twice.
 */
function* chunksOf(content: Buffer): Generator<Buffer> {
  for (let offset = 0; offset < content.length; offset += chunkBytes)
    yield content.subarray(offset, offset + chunkBytes)
}
