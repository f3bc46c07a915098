import type { WhenOld } from '../../../core/api/api'
import type { Use } from '../../../core/services'
import { fetchIdeasFeed, type IdeasChoice, type IdeasFeedPage } from './api'

/** Loads the feed page by page. While the server is away they are the last ones that it gave. */
export class FeedPages {
  /** The ideas are those that the server knew before it went away. */
  #isBehind = false

  /** `refresh` is called when the server is back and the ideas are old. */
  constructor(
    private readonly services: Use<'api' | 'ideaProgress'>,
    private readonly refresh: () => void,
  ) {}

  /** `hasIdeas`: some are shown already, and old ones must not take their place. */
  async load(choice: IdeasChoice, cursor: string, hasIdeas: boolean): Promise<IdeasFeedPage> {
    const { api, ideaProgress } = this.services
    let isOld = false
    const whenOld: WhenOld = async (isBack) => {
      isOld = this.#isBehind = true
      await isBack
      if (this.#isBehind) this.refresh()
      this.#isBehind = false
    }
    const mayBeOld = !hasIdeas || (cursor && this.#isBehind)
    const page = await fetchIdeasFeed(api, choice, cursor, mayBeOld ? whenOld : null)
    if (!isOld || cursor || (choice.groupId && choice.groupId !== 'recent')) return page
    // What is being built can be gone on with while the server is away.
    const builds = await ideaProgress.buildsUnderWay()
    const known = new Map(page.items.map((idea) => [idea.id, idea]))
    // Of another one nobody knows how much lies at hand by now, nor whether its author is still to be seen.
    const unknown = { userPartCount: null, author: null }
    const begun = builds.map(({ idea }) => known.get(idea.id) ?? { ...idea, ...unknown })
    return { ...page, items: [...begun, ...page.items] }
  }
}
