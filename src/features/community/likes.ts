import { toServerKind } from '../../core/models/idea'
import type { UserCraft } from '../../core/models/user-craft'
import { OptimisticToggles, type ToggleOutcome, toggleMutation } from '../../core/optimistic-toggles'
import type { PickServices } from '../../core/services'
import { ToggleCraftLike } from './operations.generated'

declare module '../../core/services' {
  interface AppServices {
    /** Which photos the signed-in user likes, by post id. */
    readonly likes: Likes
  }
}

/** Where the user has tapped the post: on its card in the feed, or on its own page. */
export type LikeSource = 'card' | 'page'
export type LikeTap = 'like_tap' | 'double_tap'

export class Likes extends OptimisticToggles {
  readonly #services: PickServices<'events' | 'sounds' | 'analytics'>

  constructor({ api, ...services }: PickServices<'api' | 'events' | 'sounds' | 'analytics'>) {
    super(
      'is_liked',
      toggleMutation(
        api,
        ToggleCraftLike,
        (id) => ({ craft_id: id }),
        ({ toggle_pom_craft_like: result }) => result?.liked,
      ),
    )
    this.#services = services
  }

  async toggleLike(post: UserCraft, source: LikeSource, type: LikeTap): Promise<ToggleOutcome> {
    const { events, sounds, analytics } = this.#services
    const { id, idea } = post
    const isLiked = this.isOn(id, post.isLiked)
    if (isLiked) sounds.playHapticFeedback('lightImpact')
    else sounds.playSoundEffect('like', 'lightImpact')
    // On the post's own page, analytics only counts new likes, not removed ones.
    if (source === 'card' || !isLiked)
      analytics.logAnalyticsEvent('like_post_tapped', {
        craft_id: id,
        idea_id: idea.id,
        idea_name: idea.name,
        idea_type: toServerKind(idea.kind),
        likes_count: displayedLikeCount(post, isLiked),
        type,
      })
    const outcome = await this.toggleValue(id, isLiked, (isLikedNow) => ({
      like_count: displayedLikeCount(post, isLikedNow),
    }))
    if (outcome === 'gone') events.send('CraftHidden', { id })
    return outcome
  }
}

/** Returns the like count including the user's latest tap. `post.likeCount` doesn't include that tap yet. */
export function displayedLikeCount(post: UserCraft, isLiked: boolean): number {
  return Math.max(0, post.likeCount + Number(isLiked) - Number(post.isLiked))
}
