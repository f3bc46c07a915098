import { GraphQLError } from 'graphql'

/** Errors that a client may read: it asked for something that can't be. Any other error is ours and stays here. */
export function badInput(message: string): GraphQLError {
  return new GraphQLError(message, { extensions: { code: 'BAD_USER_INPUT' } })
}

export function notFound(what: string): GraphQLError {
  return new GraphQLError(`${what} does not exist`, { extensions: { code: 'NOT_FOUND' } })
}
