import { type Api, ApiError } from '../../core/api/api'
import type { AppEventBus } from '../../core/events'
import { Marks } from '../../core/marks'
import { TogglePomFavorite } from './operations.generated'

declare module '../../core/services' {
  interface AppServices {
    /** By id. */
    readonly savedIdeas: Marks
  }
}

declare module '../../core/events' {
  interface AppEvents {
    /** The server has saved an idea, or taken it off the saved ones: their list is another one. */
    IdeaFavoriteChanged: { ideaId: string }
  }
}

export const savedIdeasOf = (api: Api, events: AppEventBus) =>
  new Marks(async (id) => {
    const { toggle_pom_favorite: answer } = await api.request(
      TogglePomFavorite,
      { id },
      { changed: (now) => ({ id, in_favorite: now.toggle_pom_favorite?.in_favorite }) },
    )
    if (typeof answer?.in_favorite !== 'boolean')
      throw new ApiError('The server did not say whether it is saved', 'refused')
    events.send('IdeaFavoriteChanged', { ideaId: id })
    return answer.in_favorite
  })
