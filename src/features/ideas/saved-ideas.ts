import type { Api } from '../../core/api/api'
import type { AppEventBus } from '../../core/events'
import { OptimisticToggles, toggleMutation } from '../../core/optimistic-toggles'
import { TogglePomFavorite } from './operations.generated'

declare module '../../core/services' {
  interface AppServices {
    /** Whether each idea is saved, by the idea's id. */
    readonly savedIdeas: OptimisticToggles
  }
}

declare module '../../core/events' {
  interface AppEvents {
    /** Sent after the server has saved an idea or removed it from the saved ones. */
    IdeaFavoriteChanged: { ideaId: string }
  }
}

export function createSavedIdeas(api: Api, events: AppEventBus): OptimisticToggles {
  const toggle = toggleMutation(
    api,
    TogglePomFavorite,
    (id) => ({ id }),
    ({ toggle_pom_favorite: response }) => response?.in_favorite,
    (ideaId) => events.send('IdeaFavoriteChanged', { ideaId }),
  )
  return new OptimisticToggles('in_favorite', toggle)
}
