import * as v from 'valibot'
import type { PocketsBuildableSize } from '../../../core/api/types.generated'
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

const storedFilters = v.object({
  matchThresholdKey: v.number(),
  buildableSizeKey: v.nullish(v.picklist(['SMALL', 'MEDIUM', 'LARGE'])),
})

type StoredFilters = v.InferOutput<typeof storedFilters>

/** Begins anew with another user. */
export const ideasFeedSetup: Preference<StoredFilters> = {
  key: 'ideasFeedSetup',
  fallback: { matchThresholdKey: 0 },
  accepts: (stored): stored is StoredFilters => v.is(storedFilters, stored),
}

interface Store {
  get<Value>(preference: Preference<Value>): Value
  set<Value>(preference: Preference<Value>, value: Value): void
}

export function readIdeasFilters(preferences: Store): IdeasFilters {
  const { matchThresholdKey: threshold, buildableSizeKey: size } = preferences.get(ideasFeedSetup)
  const matchFilter = threshold === 0 ? 'everything' : threshold === 0.8 ? 'essentialParts' : 'allParts'
  return { matchFilter, size: size ?? null }
}

export function keepIdeasFilters(preferences: Store, { matchFilter, size }: IdeasFilters): void {
  preferences.set(ideasFeedSetup, {
    matchThresholdKey: matchThresholds[matchFilter],
    buildableSizeKey: size,
  })
}
