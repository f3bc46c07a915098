import type { AnalyticsSource } from '../../core/analytics/source'
import type { IdeaItem } from '../../core/models/idea'

export { IdeaFeedCard } from './idea-card'
export { ideaEventProperties } from './idea-properties'
export { fetchIdea, fetchUserPartsForIdea } from './idea-page/api'
export { PartGroups } from './idea-page/parts/part-groups'
export { MatchBars } from './match-bars'

export interface IdeaArguments {
  id: string
  source: AnalyticsSource
  /** What the list knows that leads here: it is shown at once. */
  idea?: IdeaItem
  /** Opened from the user's own sets, to see and change what they own. */
  fromCollectionSets?: boolean
}

export interface IdeaPhotosArguments {
  ideaId: string
  /** Fetched when absent. */
  idea?: IdeaItem
}

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/ideaDetail': IdeaArguments
    '/ideas_crafts_screen': IdeaPhotosArguments
    '/ideas_feed': object
    '/ideasSearch': {
      /** For adding sets to the user's own: finds nothing else. */
      setsOnly?: boolean
    }
  }
}

declare module '../../core/events' {
  interface AppEvents {
    /** The user has saved an idea, or taken it off the saved ones. */
    IdeaFavoriteChanged: { ideaId: string; isFavorite: boolean }
  }
}
