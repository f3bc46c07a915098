import { GraphQLError } from 'graphql'

/** In characters, of all texts but photos: what is searched for comes back in cursors. */
export const longestText = 50_000
/** As many parts as a pile may have. */
const longestList = 5000
/** Twice as deep as anything that the app sends. */
const deepest = 10

/** In characters, of all that an error says. */
const longestError = 1000

/** In bytes, and in commas and brackets: thousands of changed parts have less. */
const longestOperation = 4_000_000
const mostMarks = 200_000

const [comma, bracket, brace] = Buffer.from(',[{')

/** Whether reading a request would take long. */
export function isEndless(json: Buffer): boolean {
  if (json.length > longestOperation) return true
  let marks = 0
  // Several times as quick as `indexOf` for each.
  for (let at = 0; at < json.length; at++) {
    const byte = json[at]
    if (byte === comma || byte === bracket || byte === brace) marks++
  }
  return marks > mostMarks
}

/** Before anything is done with what a client sent. */
export function checkSize({ query, variables }: { query?: string; variables?: unknown }): void {
  if ((query?.length ?? 0) > longestText || isLong(variables)) throw tooMuch()
}

function isLong(value: unknown, depth = 0): boolean {
  if (typeof value === 'string') return value.length > longestText
  if (typeof value !== 'object' || value === null) return false
  if (depth > deepest || (Array.isArray(value) && value.length > longestList)) return true
  return Object.values(value).some((one) => isLong(one, depth + 1))
}

/** Errors quote what a client sent, each of them all of it. */
export function shorten(error: GraphQLError): GraphQLError {
  const { message, path, extensions } = error
  if (message.length <= longestError) return error
  return new GraphQLError(`${message.slice(0, longestError)}…`, { path, extensions })
}

export function tooMuch(): GraphQLError {
  return new GraphQLError('This operation asks for too much at once', { extensions: { code: 'TOO_COMPLEX' } })
}
