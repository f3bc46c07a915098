import type { AnalyticsSource } from '../../core/analytics/source'

declare module '../../core/navigation/route' {
  interface PageArguments {
    '/ideas_feed': object
    '/ideaDetail': { id: string; source: AnalyticsSource; fromCollectionSets?: boolean }
    '/ideas_crafts_screen': { ideaId: string }
  }
}
