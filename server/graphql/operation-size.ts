import { GraphQLError } from 'graphql'

/** In characters, of all texts but photos: what is searched for comes back in cursors. */
export const maxTextLength = 50_000
/** As many parts as a pile may have. */
const maxListLength = 5000
/** Twice as deep as anything that the app sends. */
const maxDepth = 10

/** In characters, of all that an error says. */
const maxErrorLength = 1000

/** In bytes, and in commas and brackets: thousands of changed parts have less. */
const maxOperationBytes = 4_000_000
const maxJsonTokens = 200_000

const [comma, bracket, brace] = Buffer.from(',[{')

/** Whether reading a request would take long. */
export function isTooComplex(json: Buffer): boolean {
  if (json.length > maxOperationBytes) return true
  let tokenCount = 0
  // Several times as quick as `indexOf` for each.
  for (let index = 0; index < json.length; index++) {
    const byte = json[index]
    if (byte === comma || byte === bracket || byte === brace) tokenCount++
  }
  return tokenCount > maxJsonTokens
}

/** Before anything is done with what a client sent. */
export function assertOperationSize({ query, variables }: { query?: string; variables?: unknown }): void {
  if ((query?.length ?? 0) > maxTextLength || isTooLarge(variables)) throw tooComplexError()
}

function isTooLarge(value: unknown, depth = 0): boolean {
  if (typeof value === 'string') return value.length > maxTextLength
  if (typeof value !== 'object' || value === null) return false
  if (depth > maxDepth || (Array.isArray(value) && value.length > maxListLength)) return true
  return Object.values(value).some((entry) => isTooLarge(entry, depth + 1))
}

/** Errors quote what a client sent, each of them all of it. */
export function truncateError(error: GraphQLError): GraphQLError {
  const { message, path, extensions } = error
  if (message.length <= maxErrorLength) return error
  return new GraphQLError(`${message.slice(0, maxErrorLength)}…`, { path, extensions })
}

export function tooComplexError(): GraphQLError {
  return new GraphQLError('This operation is too complex', { extensions: { code: 'TOO_COMPLEX' } })
}
