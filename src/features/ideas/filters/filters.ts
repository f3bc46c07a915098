import * as v from 'valibot'
import type { PocketsBuildableSize } from '../../../core/api/types.generated'
import type { ScanMode } from '../../../core/models/scan-mode'
import type { Preference, Preferences } from '../../../core/storage/preferences'

/** How many of an idea's parts the user must have. Analytics events contain these names too. */
export type PartsMatchFilter = 'everything' | 'essentialParts' | 'allParts'

export type IdeaSize = PocketsBuildableSize

export const ideaSizes: readonly IdeaSize[] = ['SMALL', 'MEDIUM', 'LARGE']

/** Share of an idea's parts that the user must have. */
export const matchThresholds: Record<PartsMatchFilter, number> = {
  everything: 0,
  essentialParts: 0.8,
  allParts: 1,
}

export interface IdeasFilters {
  readonly matchFilter: PartsMatchFilter
  /** null stands for all sizes. */
  readonly size: IdeaSize | null
}

const storedFiltersSchema = v.object({
  matchThresholdKey: v.number(),
  buildableSizeKey: v.nullish(v.picklist(['SMALL', 'MEDIUM', 'LARGE'])),
})

type StoredFilters = v.InferOutput<typeof storedFiltersSchema>

/** The saved filters. They are deleted together with the user's account. */
export const ideasFiltersPreference: Preference<StoredFilters> = {
  key: 'ideasFeedSetup',
  fallback: { matchThresholdKey: 0 },
  accepts: (stored): stored is StoredFilters => v.is(storedFiltersSchema, stored),
}

/**
 * Returns the filters that a feed starts with: `essentialParts` for a scan, the saved filters for sets and
 * pockets.
 */
export function loadIdeasFilters(source: ScanMode | null, preferences: Preferences): IdeasFilters {
  if (source === 'single') return { matchFilter: 'essentialParts', size: null }
  const { matchThresholdKey: threshold, buildableSizeKey: size = null } =
    preferences.get(ideasFiltersPreference)
  // Users without bricks get no match filter. It would hide all ideas, and they have no button to change it.
  if (!source || threshold === 0) return { matchFilter: 'everything', size }
  return { matchFilter: threshold === 0.8 ? 'essentialParts' : 'allParts', size }
}

/**
 * Saves the filters for the next start. Users without bricks can choose only the size, so the match filter
 * that was saved before isn't overwritten.
 */
export function saveIdeasFilters(
  source: ScanMode | null,
  { matchFilter, size }: IdeasFilters,
  preferences: Preferences,
): void {
  if (source === 'single') return
  const { matchThresholdKey } = preferences.get(ideasFiltersPreference)
  preferences.set(ideasFiltersPreference, {
    matchThresholdKey: source ? matchThresholds[matchFilter] : matchThresholdKey,
    buildableSizeKey: size,
  })
}
