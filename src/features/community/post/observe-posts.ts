import type { AppEventBus } from '../../../core/events'
import type { UserCraft } from '../../../core/models/user-craft'

declare module '../../../core/events' {
  interface AppEvents {
    /** Sent with posts that were just loaded, so that other pages that show them can update. */
    CraftsUpdated: { posts: readonly UserCraft[] }
    /** Sent when the user has deleted or reported this post, or the server no longer has it. */
    CraftHidden: { id: string }
    /**
     * Sent when this user's account was deleted, or when this user and the signed-in one can no longer see
     * each other because one has blocked the other.
     */
    UserHidden: { userId: string }
  }
}

export type PostPredicate = (post: UserCraft) => boolean

interface PostsObserver {
  /** Called when some posts must disappear. `isHidden` returns true for those. */
  readonly hide: (isHidden: PostPredicate) => void
  /**
   * Called when some posts have changed. `toUpdated` returns the new version of a post, but keeps its picture
   * URL, because each list loads pictures in its own width.
   */
  readonly update?: (toUpdated: (post: UserCraft) => UserCraft) => void
}

/**
 * Calls the observer when posts change or disappear after they were loaded. Returns the unsubscribe function.
 */
export function observePosts(events: AppEventBus, { hide, update = () => {} }: PostsObserver): () => void {
  const unsubscribes = [
    events.on('CraftHidden', (hidden) => hide(({ id }) => id === hidden.id)),
    events.on('UserHidden', ({ userId }) => hide(({ author }) => author?.id === userId)),
    events.on('CraftsUpdated', ({ posts }) =>
      update((post) => {
        const updated = posts.find(({ id }) => id === post.id)
        return updated ? { ...updated, imageUrl: post.imageUrl, idea: post.idea } : post
      }),
    ),
    events.on('ProfileChanged', ({ user }) =>
      update((post) => (post.author?.id === user.id ? { ...post, author: user } : post)),
    ),
  ]
  return () => unsubscribes.forEach((unsubscribe) => unsubscribe())
}
