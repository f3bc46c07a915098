import type { Accounts } from './auth/accounts'
import type { Database } from './store/database'
import type { Pictures } from './media/pictures'
import type { UserPhotos } from './media/user-photos'
import type { Limits } from './limits'
import type { Push } from './push'
import type { Recogniser } from './bricks/recognition'
import type { Settings } from './settings'
import type { WebPush } from './web-push'

/** Services that live as long as the server. */
export interface Services {
  readonly settings: Settings
  readonly db: Database
  readonly accounts: Accounts
  readonly pictures: Pictures
  readonly photos: UserPhotos
  readonly recogniser: Recogniser
  readonly push: Push
  readonly webPush: WebPush
  readonly limits: Limits
  readonly now: () => Date
}
