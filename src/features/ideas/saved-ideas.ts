import type { Api } from '../../core/api/api'
import type { AppEventBus } from '../../core/events'
import { Marks, toggleOf } from '../../core/marks'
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

export function savedIdeasOf(api: Api, events: AppEventBus): Marks {
  const toggle = toggleOf(
    api,
    TogglePomFavorite,
    (id) => ({ id }),
    ({ toggle_pom_favorite: answer }) => answer?.in_favorite,
    (ideaId) => events.send('IdeaFavoriteChanged', { ideaId }),
  )
  return new Marks('in_favorite', toggle)
}
