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
  /** The file that was sent with the request. `readUploadedPhoto` reads it. */
  readonly photo?: Uint8Array
}

/**
 * Updates the user after slow work: the user may have signed in meanwhile, which moves all data to another
 * user. The rest of the response is then created for that user.
 */
export function updateUserId(context: Context): Context {
  const userId = context.accounts.findUser(context.account)
  if (!userId) throw notFound('This user')
  return Object.assign(context, { userId })
}
