import { GraphQLError } from 'graphql'

/** Errors that a client may read: it asked for something that can't be. Any other error is ours and stays here. */
export function badInput(message: string): GraphQLError {
  return new GraphQLError(message, { extensions: { code: 'BAD_USER_INPUT' } })
}

/** The app shows this code as "Many are scanning just now": the photo itself may be fine. */
export function tooBusy(): GraphQLError {
  return new GraphQLError('Too many photos are waiting to be recognised', {
    extensions: { code: 'TOO_BUSY' },
  })
}

export function notFound(what: string): GraphQLError {
  return new GraphQLError(`${what} does not exist`, { extensions: { code: 'NOT_FOUND' } })
}
