export { IdeaFeedCard } from './idea-card'
export { MatchBars } from './match-bars'

declare module '../../core/navigation/route' {
  interface PageArguments {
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
