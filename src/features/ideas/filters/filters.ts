import * as v from 'valibot'
import type { PocketsBuildableSize } from '../../../core/api/types.generated'
import type { ScanMode } from '../../../core/models/scan-mode'
import type { Preference } from '../../../core/storage/preferences'

/** How much of an idea must lie at hand. The names are the ones that statistics know. */
export type PartsMatchFilter = 'everything' | 'essentialParts' | 'allParts'

export type IdeaSize = PocketsBuildableSize

export const ideaSizes: readonly IdeaSize[] = ['SMALL', 'MEDIUM', 'LARGE']

/** The share of an idea's parts that the user must have. */
export const matchThresholds: Record<PartsMatchFilter, number> = {
  everything: 0,
  essentialParts: 0.8,
  allParts: 1,
}

export interface IdeasFilters {
  readonly matchFilter: PartsMatchFilter
  /** null: ideas of all sizes. */
  readonly size: IdeaSize | null
}

const storedFiltersSchema = v.object({
  matchThresholdKey: v.number(),
  buildableSizeKey: v.nullish(v.picklist(['SMALL', 'MEDIUM', 'LARGE'])),
})

type StoredFilters = v.InferOutput<typeof storedFiltersSchema>

/** Begins anew with another user. */
export const ideasFiltersPreference: Preference<StoredFilters> = {
  key: 'ideasFeedSetup',
  fallback: { matchThresholdKey: 0 },
  accepts: (stored): stored is StoredFilters => v.is(storedFiltersSchema, stored),
}

interface PreferenceStore {
  get<Value>(preference: Preference<Value>): Value
  set<Value>(preference: Preference<Value>, value: Value): void
}

/** What a feed begins with. Quick play has filters of its own each time; those for sets and pockets are kept. */
export function loadIdeasFilters(source: ScanMode | null, preferences: PreferenceStore): IdeasFilters {
  if (source === 'single') return { matchFilter: 'essentialParts', size: null }
  const { matchThresholdKey: threshold, buildableSizeKey: size = null } =
    preferences.get(ideasFiltersPreference)
  // Who has no parts would find nothing, and has no button to change it.
  if (!source || threshold === 0) return { matchFilter: 'everything', size }
  return { matchFilter: threshold === 0.8 ? 'essentialParts' : 'allParts', size }
}

/** Of who has no parts only the size was chosen. */
export function saveIdeasFilters(
  source: ScanMode | null,
  { matchFilter, size }: IdeasFilters,
  preferences: PreferenceStore,
): void {
  if (source === 'single') return
  const { matchThresholdKey } = preferences.get(ideasFiltersPreference)
  preferences.set(ideasFiltersPreference, {
    matchThresholdKey: source ? matchThresholds[matchFilter] : matchThresholdKey,
    buildableSizeKey: size,
  })
}
