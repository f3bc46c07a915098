import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { crc32, deflateSync } from 'node:zlib'
import sharp from 'sharp'
import type { Operation } from '../../src/core/api/operation'
import type { Box, FoundBrick, Recogniser } from '../bricks/recognition'
import { startServer, type ServerOptions, type RunningServer } from '../server'

export interface TestServer extends RunningServer {
  readonly url: string
  readonly dataFolder: string
  signIn(): Promise<TestClient>
}

/**
 * Starts a server with its own data folder, which is deleted when the server is closed. An existing `folder`
 * is kept.
 */
export async function startTestServer(
  options: ServerOptions = {},
  folder?: string,
  testSwitches = true,
): Promise<TestServer> {
  const dataFolder = folder ?? mkdtempSync(join(tmpdir(), 'server-test-'))
  const settings = {
    host: '127.0.0.1',
    port: 0,
    dataFolder,
    appFolder: join(dataFolder, 'app'),
    contact: 'mailto:test@stavlin.example',
    reviewTimeMs: 60_000,
    testSwitches,
    testDelayMs: 0,
    servesLocalNetwork: false,
    behindProxy: false,
  }
  const server = await startServer(settings, { recogniser: fakeRecogniser([]), ...options })
  const url = `http://127.0.0.1:${server.port}`
  return {
    ...server,
    url,
    dataFolder,
    signIn: () => signIn(url),
    close: async () => {
      await server.close()
      if (!folder) rmSync(dataFolder, { recursive: true, force: true })
    },
  }
}

export class TestClient {
  constructor(
    readonly url: string,
    readonly token: string,
    readonly language = 'en',
  ) {}

  /** Returns the data, or throws the code and message of the first error. */
  async request<Data, Variables>(operation: Operation<Data, Variables>, variables: Variables): Promise<Data> {
    const { data, errors } = await this.sendQuery(operation.text, variables)
    if (errors) throw new Error(`${errors[0]!.extensions?.code}: ${errors[0]!.message}`)
    return data as Data
  }

  async sendQuery(query: string, variables?: unknown): Promise<RawResponse> {
    return (await (await this.post(query, variables)).json()) as RawResponse
  }

  async readUserId(): Promise<string> {
    const { data } = await this.sendQuery('{ user { id } }')
    return (data as { user: { id: string } }).user.id
  }

  /** Resolves when the response begins. */
  post(query: string, variables?: unknown, signal?: AbortSignal): Promise<Response> {
    return fetch(`${this.url}/graphql`, {
      signal,
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        'accept-language': this.language,
        authorization: `Bearer ${this.token}`,
      },
      body: JSON.stringify({ query, variables }),
    })
  }
}

export interface RawResponse {
  data?: unknown
  errors?: { message: string; extensions?: { code?: string } }[]
  extensions?: { parts?: Partial<Record<string, number>> }
}

export async function signIn(url: string): Promise<TestClient> {
  const response = await fetch(`${url}/auth/anonymous`, { method: 'POST' })
  const { token } = (await response.json()) as { token: string }
  return new TestClient(url, token)
}

function createBrick(part: string, box: Box): FoundBrick {
  return {
    box,
    part,
    score: 0.9,
    suggestions: [part, '3001', '3002'].map((name) => ({ part: name, score: 0.5 })),
    colour: 'Red',
    rgb: [201, 26, 9],
    family: 'Reds',
    confidence: 1,
  }
}

/** Returns a recogniser that finds the same parts in every photo. */
export function fakeRecogniser(parts: readonly string[]): Recogniser {
  return {
    warmUp: () => {},
    recognise: async () =>
      parts.map((part, index) => {
        const left = (index % 10) / 10
        const top = (Math.floor(index / 10) % 10) / 10
        return createBrick(part, { left, top, right: left + 0.08, bottom: top + 0.06 })
      }),
    recogniseBox: async (_photo, box) => createBrick(parts[0] ?? '3001', box),
    close: async () => {},
  }
}

/** Creates an SVG file of a few lines whose nested repetitions take minutes to render. */
export function createSvgBomb(): Buffer {
  const nestedGroups = [1, 2, 3, 4, 5].map(
    (level) => `<g id="a${level}">${`<use xlink:href="#a${level - 1}"/>`.repeat(8)}</g>`,
  )
  const text = `<g id="a0"><text>${'Hamburg '.repeat(300)}</text></g>`
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">
     <defs>${text}${nestedGroups.join('')}</defs><use xlink:href="#a5"/></svg>`,
  )
}

/** Creates a PNG file of one megabyte whose compressed texts are a thousand times as large. */
export async function createPngBomb(): Promise<Buffer> {
  const image = await sharp({ create: { width: 8, height: 6, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const text = Buffer.concat([Buffer.from('zTXtName\0\0'), deflateSync(Buffer.alloc(50_000_000, 'a'))])
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(text.length - 4)
  checksum.writeUInt32BE(crc32(text))
  const textChunks = Array.from({ length: 20 }, () => [length, text, checksum]).flat()
  const headerBytes = 33
  return Buffer.concat([image.subarray(0, headerBytes), ...textChunks, image.subarray(headerBytes)])
}

let photoCount = 0

/** Creates a photo as Base64, as the app sends it. Each call returns a different photo. */
export async function createPhoto(width = 600, height = 800): Promise<string> {
  const number = photoCount++
  const background = { r: (number % 16) * 16, g: (Math.floor(number / 16) % 16) * 16, b: 160 }
  const image = sharp({ create: { width, height, channels: 3, background } })
  return (await image.jpeg().toBuffer()).toString('base64')
}
