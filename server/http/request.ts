import * as v from 'valibot'
import { maxTextLength } from '../graphql/operation-size'
import { HttpError } from './errors'

/**
 * Maximum size of a request body, and of each text in a form. Routes with `largeBody` accept larger bodies.
 */
export const defaultMaxBodyBytes = 64 * 1024
/** Maximum size of the headers of a single form part. */
const maxPartHeaderBytes = 1000
/** Our forms have five parts. A form with millions of parts would block the server and fill the memory. */
const maxFormParts = 20

interface Form {
  readonly texts: Readonly<Record<string, string>>
  readonly photo?: Buffer
}

interface Operation {
  readonly operation: Buffer
  readonly photo?: Buffer
}

/** A request. Its body can only be read with the methods below, which all limit its size. */
export class HttpRequest {
  constructor(
    readonly method: string,
    readonly url: string,
    readonly headers: Pick<Headers, 'get'>,
    /** Network address of the client. */
    readonly address: string,
    /** null if the body was too large to be read. */
    private readonly body: Buffer | null = Buffer.alloc(0),
    /** Whether the client has disconnected, so that nobody would receive a response. */
    readonly isDisconnected: () => boolean = () => false,
  ) {}

  withBody(body: Buffer | null): HttpRequest {
    return new HttpRequest(this.method, this.url, this.headers, this.address, body, this.isDisconnected)
  }

  get isTooLarge(): boolean {
    return !this.body
  }

  /** Parses the body as JSON. An empty body counts as an empty object. */
  readJson<Schema extends v.GenericSchema>(schema: Schema): v.InferOutput<Schema> {
    const parsed = v.safeParse(
      v.pipe(v.string(), v.parseJson(), schema),
      this.#requiredBody.toString() || '{}',
    )
    if (!parsed.success) throw new HttpError(400, 'BAD_USER_INPUT', 'The request body is invalid')
    return parsed.output
  }

  readForm(): Form {
    const boundary = this.#boundary
    if (boundary) return parseMultipart(this.#requiredBody, boundary)
    return { texts: Object.fromEntries(new URLSearchParams(toText(this.#requiredBody))) }
  }

  /**
   * Reads a GraphQL operation. The photo may be a separate form part, because Base64 would make it a third
   * larger.
   */
  readOperation(): Operation {
    if (!this.#boundary) return extractPhoto(this.#requiredBody)
    const { texts, photo } = this.readForm()
    if (!texts.operation || !photo)
      throw new HttpError(400, 'BAD_USER_INPUT', 'The request needs the parts "operation" and "photo"')
    return { operation: Buffer.from(texts.operation), photo }
  }

  get #requiredBody(): Buffer {
    if (!this.body) throw tooLarge()
    return this.body
  }

  /**
   * The boundary between the form parts. Boundaries may have up to 70 characters; the rest is cut off,
   * because searching for thousands of characters would take minutes.
   */
  get #boundary(): string | undefined {
    const contentType = this.headers.get('content-type') ?? ''
    return /^multipart\/form-data;.*\bboundary="?([^";]{1,70})/i.exec(contentType)?.[1]
  }
}

function tooLarge(): HttpError {
  return new HttpError(413, 'TOO_LARGE', 'The request is too large')
}

function toText(content: Buffer): string {
  if (content.length > defaultMaxBodyBytes) throw tooLarge()
  return content.toString()
}

function parseMultipart(form: Buffer, boundary: string): Form {
  const texts: Record<string, string> = {}
  let photo: Buffer | undefined
  const delimiter = `\r\n--${boundary}`
  // The first delimiter may be at the very beginning of the form, without a line break before it.
  let delimiterStart = form.indexOf(delimiter.slice(2)) - 2
  for (let count = 0; count < maxFormParts; count++) {
    const headersStart = delimiterStart + delimiter.length
    const headersEnd = form.indexOf('\r\n\r\n', headersStart)
    const end = form.indexOf(delimiter, headersEnd + 2)
    if (headersEnd < 0 || end < 0 || headersEnd - headersStart > maxPartHeaderBytes) return { texts, photo }
    const name = /\bname="([^"]*)"/.exec(form.toString('latin1', headersStart, headersEnd))?.[1]
    const content = form.subarray(headersEnd + 4, end)
    if (name === 'photo') photo = content
    else if (name) texts[name] = toText(content)
    delimiterStart = end
  }
  throw tooLarge()
}

/**
 * Stands for the photo in the variables of a GraphQL operation if the photo is sent as a separate form part.
 */
export const photoPlaceholder = 'file:photo'
/** The beginning of JPEG, PNG and WebP photos in Base64, including the opening quote of the JSON text. */
const base64PhotoPrefixes = ['"/9j/', '"iVBORw0KGgo', '"UklGR']

/**
 * Extracts a Base64 photo from the operation, as if it had been sent as a form part. Photos of up to
 * `maxTextLength` characters stay in the operation.
 */
function extractPhoto(operation: Buffer): Operation {
  for (const prefix of base64PhotoPrefixes) {
    const start = operation.indexOf(prefix) + 1
    const end = operation.indexOf('"', start)
    if (!start || end - start <= maxTextLength) continue
    const pieces = [operation.subarray(0, start), Buffer.from(photoPlaceholder), operation.subarray(end)]
    return {
      operation: Buffer.concat(pieces),
      photo: Buffer.from(operation.toString('latin1', start, end), 'base64'),
    }
  }
  return { operation }
}
