import type { UserCraft } from '../../../core/models/user-craft'

declare module '../../../core/events' {
  interface AppEvents {
    /** The server has just said how it stands with them; whoever shows them as well can take it over. */
    CraftsTold: { posts: readonly UserCraft[] }
  }
}

/** What may have changed of a post since it was loaded. Each place keeps its pictures in the width that it needs. */
export function withNews(post: UserCraft, told: readonly UserCraft[]): UserCraft {
  const now = told.find(({ id }) => id === post.id)
  if (!now) return post
  const { author, likeCount, isLiked, reviewStatus } = now
  return { ...post, author, likeCount, isLiked, reviewStatus }
}
