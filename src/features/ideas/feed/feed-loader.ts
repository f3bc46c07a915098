import type { OnStale } from '../../../core/api/api'
import type { PickServices } from '../../../core/services'
import { fetchIdeasFeed, type IdeasQuery, type IdeasFeedPage } from './api'

/** Loads the feed page by page. While the server is away they are the last ones that it gave. */
export class FeedLoader {
  /** The ideas are those that the server knew before it went away. */
  #isStale = false

  /** `refresh` is called when the server is back and the ideas are old. */
  constructor(
    private readonly services: PickServices<'api' | 'ideaProgress'>,
    private readonly refresh: () => void,
  ) {}

  /** `hasIdeas`: some are shown already, and old ones must not take their place. */
  async load(query: IdeasQuery, cursor: string, hasIdeas: boolean): Promise<IdeasFeedPage> {
    const { api, ideaProgress } = this.services
    let isStale = false
    const onStale: OnStale = async (reconnected) => {
      isStale = this.#isStale = true
      await reconnected
      if (this.#isStale) this.refresh()
      this.#isStale = false
    }
    const allowsStale = !hasIdeas || (cursor && this.#isStale)
    const page = await fetchIdeasFeed(api, query, cursor, allowsStale ? onStale : null)
    if (!isStale || cursor || (query.groupId && query.groupId !== 'recent')) return page
    // What is being built can be gone on with while the server is away.
    const instructions = await ideaProgress.unfinishedInstructions()
    const loadedIdeas = new Map(page.items.map((idea) => [idea.id, idea]))
    // Of another one nobody knows how much lies at hand by now, nor whether its author is still to be seen.
    const unknownFields = { userPartCount: null, author: null }
    const unfinishedIdeas = instructions.map(
      ({ idea }) => loadedIdeas.get(idea.id) ?? { ...idea, ...unknownFields },
    )
    return { ...page, items: [...unfinishedIdeas, ...page.items] }
  }
}
