import { createHash } from 'node:crypto'
import { readFile, realpath, stat } from 'node:fs/promises'
import { extname, join, normalize } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { contentSecurityPolicy } from './content-security-policy'
import type { HttpRequest } from './request'
import { BufferResponse } from './buffer-response'

export const contentTypes: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.ogg': 'audio/ogg',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.mp4': 'video/mp4',
}
const compressible = /^(text|application)\/|svg/

interface AppFile {
  readonly modifiedMs: number
  readonly content: Buffer
  readonly type: string
  readonly etag: string
  /** Compressed content by encoding. An encoding is added at the first request that accepts it. */
  readonly compressedContent: Map<string, Promise<Buffer>>
}

/** Serves the files of the built app from memory, where each is compressed only once. */
export class AppFiles {
  readonly #files = new Map<string, AppFile>()

  constructor(private readonly folder: string) {}

  /**
   * Returns a file of the app, or `index.html` for any of its pages; undefined if the file doesn't exist. A
   * path with a dot may be a page too, because user names may contain dots.
   */
  async serve(request: HttpRequest, path: string): Promise<Response | undefined> {
    const acceptsPage = request.headers.get('accept')?.includes('text/html')
    const isFileRequest = extname(path) && (!acceptsPage || (await this.#read(path)))
    const name = isFileRequest ? path : '/index.html'
    const file = await this.#read(name)
    if (!file) return undefined

    const headers = new Headers({
      'Content-Type': file.type,
      'Cache-Control': name.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
      ETag: file.etag,
      Vary: 'Accept-Encoding',
    })
    // Compares `name`, not `path`: the page needs this header at all its addresses, including /index.html,
    // where the service worker fetches it.
    if (name === '/index.html')
      headers.set('Content-Security-Policy', contentSecurityPolicy(file.content.toString()))
    if (request.headers.get('if-none-match') === file.etag)
      return new Response(null, { status: 304, headers })

    const range = readRange(request.headers.get('range'), file.content.length)
    if (range) {
      headers.set('Content-Range', `bytes ${range.start}-${range.end}/${file.content.length}`)
      const part = file.content.subarray(range.start, range.end + 1)
      return new BufferResponse(part, { status: 206, headers })
    }
    if (!compressible.test(file.type)) {
      headers.set('Accept-Ranges', 'bytes')
      return new BufferResponse(file.content, { headers })
    }
    const accepted = request.headers.get('accept-encoding') ?? ''
    const encoding = ['br', 'gzip'].find((name) => accepted.includes(name))
    if (!encoding) return new BufferResponse(file.content, { headers })
    headers.set('Content-Encoding', encoding)
    return new BufferResponse(await compress(file, encoding), { headers })
  }

  async #read(name: string): Promise<AppFile | undefined> {
    // Otherwise the same file would be cached again for each address with extra slashes or, on Windows and
    // macOS, with other upper and lower case.
    const path = await realpath(join(this.folder, normalize(name))).catch(() => '')
    const fileStats = await stat(path).catch(() => undefined)
    if (!fileStats?.isFile()) return undefined
    const cached = this.#files.get(path)
    if (cached?.modifiedMs === fileStats.mtimeMs) return cached
    const content = await readFile(path)
    const file = {
      modifiedMs: fileStats.mtimeMs,
      content,
      type: contentTypes[extname(path)] ?? 'application/octet-stream',
      etag: `"${createHash('sha1').update(content).digest('base64url')}"`,
      compressedContent: new Map<string, Promise<Buffer>>(),
    }
    this.#files.set(path, file)
    return file
  }
}

function compress(file: AppFile, encoding: string): Promise<Buffer> {
  let compressedContent = file.compressedContent.get(encoding)
  if (!compressedContent) {
    compressedContent =
      encoding === 'br'
        ? promisify(brotliCompress)(file.content, { params: { [constants.BROTLI_PARAM_QUALITY]: 10 } })
        : promisify(gzip)(file.content)
    file.compressedContent.set(encoding, compressedContent)
  }
  return compressedContent
}

/** Parses a single byte range, as audio and video players request it. */
function readRange(header: string | null, size: number): { start: number; end: number } | undefined {
  const [, firstByte, lastByte] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (firstByte === undefined || (!firstByte && !lastByte)) return undefined
  const start = firstByte ? Number(firstByte) : Math.max(0, size - Number(lastByte))
  const end = firstByte && lastByte ? Math.min(Number(lastByte), size - 1) : size - 1
  return start <= end ? { start, end } : undefined
}
