import { GraphQLError } from 'graphql'

/** Error for invalid input. The client receives its message, unlike that of an unexpected error. */
export function badInput(message: string): GraphQLError {
  return new GraphQLError(message, { extensions: { code: 'BAD_USER_INPUT' } })
}

/**
 * Error when too many photos wait to be recognised. The photo itself may be fine, so the code `TOO_BUSY`
 * tells the app to ask the user to try again.
 */
export function tooBusy(): GraphQLError {
  return new GraphQLError('Too many photos are waiting to be recognised', {
    extensions: { code: 'TOO_BUSY' },
  })
}

export function notFound(what: string): GraphQLError {
  return new GraphQLError(`${what} does not exist`, { extensions: { code: 'NOT_FOUND' } })
}
