import { GraphQLError } from 'graphql'
import { AuthError } from '../auth/errors'

/** Error with an HTTP status, for everything except GraphQL. The client receives the message. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

const statusByCode: Record<string, number> = { NOT_FOUND: 404, TOO_MANY_REQUESTS: 429, NO_SPACE: 507 }

/**
 * Converts an error to a response, and logs unexpected errors. `requestLine`: method and path, for the log.
 */
export function errorResponse(error: unknown, requestLine: string): Response {
  if (error instanceof HttpError)
    return Response.json({ error: { code: error.code, message: error.message } }, { status: error.status })
  if (error instanceof AuthError)
    return Response.json({ error: { code: error.code, message: error.message } }, { status: 401 })
  // HTTP routes throw GraphQL errors too, because they share checks with the GraphQL resolvers.
  if (error instanceof GraphQLError && typeof error.extensions.code === 'string') {
    const { code } = error.extensions
    return Response.json({ error: { code, message: error.message } }, { status: statusByCode[code] ?? 400 })
  }
  console.error(`${requestLine}:`, error)
  return Response.json(
    { error: { code: 'INTERNAL_SERVER_ERROR', message: 'Something went wrong' } },
    { status: 500 },
  )
}
