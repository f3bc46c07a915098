/** Where a page was opened from. Links and analytics events contain these names. */
const analyticsSources = [
  'onboarding',
  'notification',
  'leaderboard',
  'quick_play_workshop',
  'sets_workshop',
  'pockets_workshop',
  'one_more_pocket',
  'scanner',
  'settings',
  'deeplink',
  'ideas_feed',
  'ideas_search',
  'followers_list',
  'followings_list',
  'idea',
  'profile',
  'media_feed',
  'likes_list',
  'photo',
  'puzzles_feed',
  'quick_play_ideas_feed',
  'sets_ideas_feed',
  'pockets_ideas_feed',
  'without_parts_ideas_feed',
  'demo',
  'search',
  'collection_sets',
  'collection_theme',
  'missing_parts_idea',
  'pockets_scans_feed',
  'pockets_scans_feed_action',
  'other',
] as const

export type AnalyticsSource = (typeof analyticsSources)[number]

export function analyticsSourceFromName(name: string): AnalyticsSource {
  return analyticsSources.find((source) => source === name) ?? 'other'
}
