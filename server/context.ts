import { notFound } from './graphql/errors'
import type { LanguageCode } from './language'
import type { Services } from './services'

/** What a resolver works with. Every request is signed in: one without a valid token never gets here. */
export interface Context extends Services {
  /** The signed-in user. */
  readonly userId: string
  /** As what the user is signed in here: each phone has an account of its own. */
  readonly account: string
  /** Where the client reaches this server, such as "http://127.0.0.1:4173". */
  readonly origin: string
  /** In which names are told. */
  readonly language: LanguageCode
  /** The network address of the client. */
  readonly address: string
  /** The file that came with the request, see `sentPhoto`. */
  readonly photo?: Uint8Array
}

/**
 * For work that has taken long: who has signed in meanwhile goes on as another user, who has all that they had. The rest
 * of the answer is made for that one, too.
 */
export function becomeUserNow(context: Context): Context {
  const userId = context.accounts.knownUserOf(context.account)
  if (!userId) throw notFound('This user')
  return Object.assign(context, { userId })
}
