import * as v from 'valibot'
import { longestText } from '../graphql/operation-size'
import { HttpError } from './errors'

/** In bytes. More is kept only of those who are known, and in a form only of its photo. */
export const smallBody = 64 * 1024
/** In bytes, of what stands above a part of a form. */
const longestHead = 1000
/** Ours have five. Millions of them would keep all others waiting, and fill the memory. */
const mostParts = 20

interface Form {
  readonly texts: Readonly<Record<string, string>>
  readonly photo?: Buffer
}

interface Operation {
  readonly operation: Buffer
  readonly photo?: Buffer
}

/** What a client asks. Its body is read in the ways below alone, and each has its bounds. */
export class Incoming {
  constructor(
    readonly method: string,
    readonly url: string,
    readonly headers: Pick<Headers, 'get'>,
    /** Of the network. */
    readonly address: string,
    /** null: it was too large to be kept. */
    private readonly body: Buffer | null = Buffer.alloc(0),
  ) {}

  with(body: Buffer | null): Incoming {
    return new Incoming(this.method, this.url, this.headers, this.address, body)
  }

  get isTooLarge(): boolean {
    return !this.body
  }

  /** Without a body it reads an empty object. */
  readJson<Schema extends v.GenericSchema>(schema: Schema): v.InferOutput<Schema> {
    const read = v.safeParse(v.pipe(v.string(), v.parseJson(), schema), toText(this.#whole) || '{}')
    if (!read.success) throw new HttpError(400, 'BAD_USER_INPUT', 'The request does not hold what it must')
    return read.output
  }

  readForm(): Form {
    const boundary = this.#boundary
    if (boundary) return readParts(this.#whole, boundary)
    return { texts: Object.fromEntries(new URLSearchParams(toText(this.#whole))) }
  }

  /** For GraphQL. A photo comes as a file beside the operation; as text within it, it is a third longer. */
  readOperation(): Operation {
    if (!this.#boundary) return takePhoto(this.#whole)
    const { texts, photo } = this.readForm()
    if (!texts.operation || !photo)
      throw new HttpError(400, 'BAD_USER_INPUT', 'The request needs the parts "operation" and "photo"')
    return { operation: Buffer.from(texts.operation), photo }
  }

  get #whole(): Buffer {
    if (!this.body) throw tooLarge()
    return this.body
  }

  /** Of one that is longer than any may be, its beginning does: to look for thousands of letters takes minutes. */
  get #boundary(): string | undefined {
    const type = this.headers.get('content-type') ?? ''
    return /^multipart\/form-data;.*\bboundary="?([^";]{1,70})/i.exec(type)?.[1]
  }
}

function tooLarge(): HttpError {
  return new HttpError(413, 'TOO_LARGE', 'The request is too large')
}

function toText(content: Buffer): string {
  if (content.length > smallBody) throw tooLarge()
  return content.toString()
}

function readParts(form: Buffer, boundary: string): Form {
  const texts: Record<string, string> = {}
  let photo: Buffer | undefined
  const mark = `\r\n--${boundary}`
  let at = form.indexOf(mark.slice(2)) - 2
  for (let count = 0; count < mostParts; count++) {
    const start = at + mark.length
    const middle = form.indexOf('\r\n\r\n', start)
    const end = form.indexOf(mark, middle + 2)
    if (middle < 0 || end < 0 || middle - start > longestHead) return { texts, photo }
    const name = /\bname="([^"]*)"/.exec(form.toString('latin1', start, middle))?.[1]
    const content = form.subarray(middle + 4, end)
    if (name === 'photo') photo = content
    else if (name) texts[name] = toText(content)
    at = end
  }
  throw tooLarge()
}

/** Stands in an operation for the photo beside it. */
export const photoBeside = 'file:photo'
/** How photos begin in Base64. */
const starts = ['"/9j/', '"iVBORw0KGgo', '"UklGR']

/** Takes a photo out that is longer than any other text, as if it had come beside. */
function takePhoto(operation: Buffer): Operation {
  for (const start of starts) {
    const from = operation.indexOf(start) + 1
    const to = operation.indexOf('"', from)
    if (!from || to - from <= longestText) continue
    const rest = [operation.subarray(0, from), Buffer.from(photoBeside), operation.subarray(to)]
    return {
      operation: Buffer.concat(rest),
      photo: Buffer.from(operation.toString('latin1', from, to), 'base64'),
    }
  }
  return { operation }
}
