import type { ScanMode } from '../../core/models/scan-mode'
import type { Text } from '../../l10n'
import type { UserPartsDataState } from './user-parts-bloc'

export const sourceTitles: Record<ScanMode, Text> = {
  single: 'Quick Play',
  collection: 'Sets',
  multiscan: 'Pockets',
}

/** Names of the sources in analytics events. */
export const analyticsSourceNames: Record<ScanMode, string> = {
  single: 'quick_play',
  collection: 'sets',
  multiscan: 'pockets',
}

/**
 * Returns the name of the selected source in analytics events. `count`: number of ideas or parts found with
 * it, if known.
 */
export function workshopSourceName(
  { data, selectedSource }: Pick<UserPartsDataState, 'data' | 'selectedSource'>,
  count?: number,
): string {
  if (count === 0) return 'empty'
  if (data.isDemo) return 'demo'
  return selectedSource ? analyticsSourceNames[selectedSource] : 'without_parts_source'
}
