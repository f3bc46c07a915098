import type { AppEventBus } from '../../../core/events'
import type { UserCraft } from '../../../core/models/user-craft'

declare module '../../../core/events' {
  interface AppEvents {
    /** The user has reported it, or it turned out to be gone. */
    CraftHidden: { id: string }
    /** Their account is gone, or one of the two has blocked the other. */
    UserHidden: { userId: string }
  }
}

export type IsHidden = (post: UserCraft) => boolean

/** Reacts when posts are to go from the user's sight: reported, deleted, or of somebody who is hidden now. */
export function onPostsHidden(events: AppEventBus, react: (isHidden: IsHidden) => void): () => void {
  const ends = [
    events.on('CraftHidden', (hidden) => react(({ id }) => id === hidden.id)),
    events.on('UserHidden', ({ userId }) => react(({ author }) => author?.id === userId)),
    events.on('UserCraftsChanged', ({ deletedId }) => deletedId && react(({ id }) => id === deletedId)),
  ]
  return () => ends.forEach((end) => end())
}
