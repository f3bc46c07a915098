import { notFound } from './graphql/errors'
import type { LanguageCode } from './language'
import type { Services } from './services'

/** Context of the GraphQL resolvers. Requests without a valid token never reach them. */
export interface Context extends Services {
  readonly userId: string
  /** The account with which the user is signed in. Each phone has its own. */
  readonly account: string
  /** Address of this server as the client sees it, such as "http://127.0.0.1:4173". */
  readonly origin: string
  /** Language of names in the response. */
  readonly language: LanguageCode
  /** Network address of the client. */
  readonly address: string
  /** Whether the client has disconnected. */
  readonly isDisconnected: () => boolean
  /** The photo, if it was sent as a separate form part. `readUploadedPhoto` reads it. */
  readonly photo?: Uint8Array
}

/**
 * Reads the user of the account again. Called after slow work, because signing in during that time moves all
 * data to another user.
 */
export function updateUserId(context: Context): Context {
  const userId = context.accounts.findUser(context.account)
  if (!userId) throw notFound('This user')
  return Object.assign(context, { userId })
}
