import { GraphQLError } from 'graphql'

/**
 * Maximum length of a text in an operation, except for photos. It also keeps responses short, because their
 * cursors repeat search texts.
 */
export const maxTextLength = 50_000
/** Maximum length of a list in the variables. Equals the maximum number of bricks in a scan. */
const maxListLength = 5000
/** Maximum nesting of the variables, twice that of any operation of the app. */
const maxDepth = 10

const maxErrorLength = 1000

/**
 * Maximum size of an operation. The app's largest operations change thousands of bricks, and stay below this
 * and `maxJsonTokens`.
 */
const maxOperationBytes = 4_000_000
const maxJsonTokens = 200_000

const [comma, bracket, brace] = Buffer.from(',[{')

/** Whether parsing an operation would take long. Counts commas and opening brackets instead of parsing it. */
export function isTooComplex(json: Buffer): boolean {
  if (json.length > maxOperationBytes) return true
  let tokenCount = 0
  // This loop is several times as fast as `indexOf` for each of the three characters.
  for (let index = 0; index < json.length; index++) {
    const byte = json[index]
    if (byte === comma || byte === bracket || byte === brace) tokenCount++
  }
  return tokenCount > maxJsonTokens
}

/** Throws if the query or its variables are too large. Called before anything else is done with them. */
export function assertOperationSize({ query, variables }: { query?: string; variables?: unknown }): void {
  if ((query?.length ?? 0) > maxTextLength || isTooLarge(variables)) throw tooComplexError()
}

function isTooLarge(value: unknown, depth = 0): boolean {
  if (typeof value === 'string') return value.length > maxTextLength
  if (typeof value !== 'object' || value === null) return false
  if (depth > maxDepth || (Array.isArray(value) && value.length > maxListLength)) return true
  return Object.values(value).some((entry) => isTooLarge(entry, depth + 1))
}

/** Shortens the message, because each of many validation errors may quote the client's whole input. */
export function truncateError(error: GraphQLError): GraphQLError {
  const { message, path, extensions } = error
  if (message.length <= maxErrorLength) return error
  return new GraphQLError(`${message.slice(0, maxErrorLength)}…`, { path, extensions })
}

export function tooComplexError(): GraphQLError {
  return new GraphQLError('This operation is too complex', { extensions: { code: 'TOO_COMPLEX' } })
}
