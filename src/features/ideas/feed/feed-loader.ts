import type { OnStale } from '../../../core/api/api'
import type { PickServices } from '../../../core/services'
import { fetchIdeasFeed, type IdeasQuery, type IdeasFeedPage } from './api'

/** Loads the pages of the feed. While the server is unreachable, it returns cached pages. */
export class FeedLoader {
  /** Whether the visible ideas come from the cache. */
  #isStale = false

  /** `refresh`: called when the server is reachable again and the visible ideas come from the cache. */
  constructor(
    private readonly services: PickServices<'api' | 'ideaProgress'>,
    private readonly refresh: () => void,
  ) {}

  /** `hasIdeas`: whether the feed already shows ideas, which cached ones must not replace. */
  async load(query: IdeasQuery, cursor: string, hasIdeas: boolean): Promise<IdeasFeedPage> {
    const { api, ideaProgress } = this.services
    let isStale = false
    const onStale: OnStale = async (reconnected) => {
      isStale = this.#isStale = true
      await reconnected
      if (this.#isStale) this.refresh()
      this.#isStale = false
    }
    // Cached pages are only used while the feed is empty, or to continue a list that comes from the cache.
    const allowsStale = !hasIdeas || (cursor && this.#isStale)
    const page = await fetchIdeasFeed(api, query, cursor, allowsStale ? onStale : null)
    if (!isStale || cursor || (query.groupId && query.groupId !== 'recent')) return page
    // Unfinished builds come first, because the user can continue them offline.
    const instructions = await ideaProgress.unfinishedInstructions()
    const loadedIdeas = new Map(page.items.map((idea) => [idea.id, idea]))
    // The cached `userPartCount` and `author` may be outdated: the user's bricks may have changed, and the
    // author may have been blocked.
    const unknownFields = { userPartCount: null, author: null }
    const unfinishedIdeas = instructions.map(
      ({ idea }) => loadedIdeas.get(idea.id) ?? { ...idea, ...unknownFields },
    )
    return { ...page, items: [...unfinishedIdeas, ...page.items] }
  }
}
