import { GraphQLError } from 'graphql'

/** The client has sent invalid input. It receives this message, unlike those of unexpected errors. */
export function badInput(message: string): GraphQLError {
  return new GraphQLError(message, { extensions: { code: 'BAD_USER_INPUT' } })
}

/**
 * Too many photos wait to be recognised. The app asks the user to try again, as the photo itself may be fine.
 */
export function tooBusy(): GraphQLError {
  return new GraphQLError('Too many photos are waiting to be recognised', {
    extensions: { code: 'TOO_BUSY' },
  })
}

export function notFound(what: string): GraphQLError {
  return new GraphQLError(`${what} does not exist`, { extensions: { code: 'NOT_FOUND' } })
}
