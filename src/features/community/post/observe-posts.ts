import type { AppEventBus } from '../../../core/events'
import type { UserCraft } from '../../../core/models/user-craft'

declare module '../../../core/events' {
  interface AppEvents {
    /** The server has just said how it stands with them; whoever shows them as well can take it over. */
    CraftsUpdated: { posts: readonly UserCraft[] }
    /** The user has deleted or reported it, or it turned out to be gone. */
    CraftHidden: { id: string }
    /** Their account is gone, or one of the two has blocked the other. */
    UserHidden: { userId: string }
  }
}

export type PostPredicate = (post: UserCraft) => boolean

interface PostsObserver {
  /** To posts that are to go from the user's sight: reported, deleted, or of somebody who is hidden now. */
  readonly hide: (isHidden: PostPredicate) => void
  /** `now` gives a post as it is now. Each place keeps its pictures in the width that it needs. */
  readonly update?: (toUpdated: (post: UserCraft) => UserCraft) => void
}

/** Tells whoever shows posts what has become of them since they were loaded. */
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
