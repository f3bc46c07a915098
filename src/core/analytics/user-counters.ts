import { numberPreference, type Preferences } from '../storage/preferences'
import type { AnalyticsService } from './analytics'

/**
 * Numbers that are stored on this device, mostly how often the user did something. Analytics receives each as
 * the user property of the same name.
 */
export const userCounters = {
  scanner_captures_count: numberPreference('scannerCapturesCountKey'),
  user_likes_count: numberPreference('userLikeCountKey'),
  scanner_sent_captures_count: numberPreference('scannerSentCapturesCountKey'),
  scanner_sent_parts_count: numberPreference('scannerSentPartsCountKey'),
  camera_permission: numberPreference('cameraPermissionKey'),
  scanning_parts_count: numberPreference('scanningPartsCountKey'),
  instructions_opened_from_scan_and_build_count: numberPreference(
    'instructionsOpenedFromScanAndBuildCountKey',
  ),
  almost_assembled_entities_count_from_scan_and_build: numberPreference(
    'almostAssembledEntitiesCountFromScanAndBuildKey',
  ),
  assembled_entities_count_from_scan_and_build: numberPreference('assembledEntitiesCountFromScanAndBuildKey'),
  user_crafts_count: numberPreference('photosCountKey'),
} as const

type UserCounter = keyof typeof userCounters

const sentWhenZero: readonly string[] = ['camera_permission', 'user_crafts_count'] satisfies UserCounter[]

export function incrementCounter(preferences: Preferences, counter: UserCounter, by = 1): void {
  preferences.set(userCounters[counter], preferences.get(userCounters[counter]) + by)
}

export function refreshAnalyticsUserCounters(analytics: AnalyticsService, preferences: Preferences): void {
  const counts = Object.entries(userCounters).map(
    ([name, counter]) => [name, preferences.get(counter)] as const,
  )
  const sentCounts = counts.filter(([name, count]) => count !== 0 || sentWhenZero.includes(name))
  analytics.setAnalyticsUserProperties(Object.fromEntries(sentCounts))
}
