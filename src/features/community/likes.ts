import { serverNameOf } from '../../core/models/idea'
import type { UserCraft } from '../../core/models/user-craft'
import { Marks, type TapOutcome, toggleOf } from '../../core/marks'
import type { Use } from '../../core/services'
import { ToggleCraftLike } from './operations.generated'

declare module '../../core/services' {
  interface AppServices {
    /** Photos that the user likes, by id. */
    readonly likes: Likes
  }
}

/** Where a post is liked: on its card in the feed, or on its own page. */
export type LikePlace = 'card' | 'page'
export type LikeTap = 'like_tap' | 'double_tap'

export class Likes extends Marks {
  readonly #services: Use<'events' | 'sounds' | 'analytics'>

  constructor({ api, ...services }: Use<'api' | 'events' | 'sounds' | 'analytics'>) {
    super(
      'is_liked',
      toggleOf(
        api,
        ToggleCraftLike,
        (id) => ({ craft_id: id }),
        ({ toggle_pom_craft_like: answer }) => answer?.liked,
      ),
    )
    this.#services = services
  }

  async postTapped(post: UserCraft, place: LikePlace, type: LikeTap): Promise<TapOutcome> {
    const { events, sounds, analytics } = this.#services
    const { id, idea } = post
    const isLiked = this.isMarked(id, post.isLiked)
    if (isLiked) sounds.playHapticFeedback('lightImpact')
    else sounds.playSoundEffect('like', 'lightImpact')
    if (place === 'card' || !isLiked)
      analytics.logAnalyticsEvent('like_post_tapped', {
        craft_id: id,
        idea_id: idea.id,
        idea_name: idea.name,
        idea_type: serverNameOf(idea.kind),
        likes_count: likesCountOf(post, isLiked),
        type,
      })
    const outcome = await this.tapped(id, isLiked, (now) => ({ like_count: likesCountOf(post, now) }))
    if (outcome === 'gone') events.send('CraftHidden', { id })
    return outcome
  }
}

/** The server's count knows only what the user thought of the post when it was sent. */
export function likesCountOf(post: UserCraft, isLiked: boolean): number {
  return Math.max(0, post.likeCount + Number(isLiked) - Number(post.isLiked))
}
