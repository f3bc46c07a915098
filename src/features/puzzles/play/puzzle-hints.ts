import * as v from 'valibot'
import type { Api } from '../../../core/api/api'
import { throwUnlessApiError } from '../../../core/api/api'
import { getJsonConfig } from '../../../core/api/json-config'
import type { PuzzleItem } from '../../../core/models/puzzle'

/** Types of hints, in the order in which the user can open them. `BITS` reveals tiles of the picture. */
const hintTypes = ['TITLE', 'SILHOUETTE', 'BITS'] as const
export type PuzzleHintType = (typeof hintTypes)[number]

const countSchema = v.pipe(v.number(), v.integer(), v.minValue(0))
const hintSchema = v.object({
  hintType: v.picklist(hintTypes),
  isUsed: v.boolean(),
  /** Seconds to wait before the user can open the hint. */
  timeInterval: countSchema,
  ideaName: v.string(),
  ideaPath: v.string(),
  /** Indexes of the opened tiles. The picture has 16 of them. */
  bitsOpenedIndexes: v.array(countSchema),
  bitsTotalCount: countSchema,
  bitsOpenedCount: countSchema,
})

export type PuzzleHint = Readonly<v.InferOutput<typeof hintSchema>>
export type PuzzleHints = Readonly<Record<PuzzleHintType, PuzzleHint>>

const configSchema = v.object({
  hints: v.array(
    v.object({ hintType: v.picklist(hintTypes), timeInterval: countSchema, maxItems: countSchema }),
  ),
})
type HintsConfig = Readonly<Record<PuzzleHintType, { timeInterval: number; maxItems: number }>>

const defaultConfig: HintsConfig = {
  TITLE: { timeInterval: 0, maxItems: 0 },
  SILHOUETTE: { timeInterval: 30, maxItems: 0 },
  BITS: { timeInterval: 30, maxItems: 2 },
}

/**
 * Returns the waiting time and the number of tiles for each hint. The server's configuration replaces the
 * defaults.
 */
export async function fetchPuzzleHintsConfig(api: Api): Promise<HintsConfig> {
  const config = await getJsonConfig(api, 'puzzle_hints_config', configSchema).catch((error: unknown) => {
    throwUnlessApiError(error)
    return null
  })
  return {
    ...defaultConfig,
    ...Object.fromEntries((config?.hints ?? []).map((hint) => [hint.hintType, hint])),
  }
}

/** Creates the hints of a puzzle, and restores those that the user has already opened. */
export function createHints(
  { name: ideaName, imageUrl: ideaPath }: PuzzleItem,
  usedHints: string,
  config: HintsConfig,
): PuzzleHints {
  const stored = readHints(usedHints)
  const hint = (hintType: PuzzleHintType): PuzzleHint => ({
    hintType,
    isUsed: hintType === 'TITLE',
    timeInterval: config[hintType].timeInterval,
    bitsOpenedIndexes: [],
    bitsTotalCount: config[hintType].maxItems,
    bitsOpenedCount: 0,
    ...stored[hintType],
    ideaName,
    ideaPath,
  })
  return { TITLE: hint('TITLE'), SILHOUETTE: hint('SILHOUETTE'), BITS: hint('BITS') }
}

/** Converts the hints to the text that the server stores. */
export function clientHintsText(hints: PuzzleHints): string {
  return JSON.stringify(hints)
}

/** Returns the stored hints. Invalid ones are left out, so they start unopened. */
function readHints(text: string): Partial<PuzzleHints> {
  const stored = v.safeParse(v.pipe(v.string(), v.parseJson(), v.record(v.string(), v.unknown())), text)
  if (!stored.success) return {}
  return Object.fromEntries(
    Object.entries(stored.output).filter(([type, hint]) => v.is(hintSchema, hint) && hint.hintType === type),
  )
}

export function withHintUsed(hints: PuzzleHints, type: PuzzleHintType): PuzzleHints {
  return { ...hints, [type]: { ...hints[type], isUsed: true } }
}

/** Opens a tile of the picture. The hint is used up when no more tiles may be opened. */
export function withTileOpened(hints: PuzzleHints, tile: number): PuzzleHints {
  const { bitsOpenedIndexes: openedIndexes, bitsTotalCount } = hints.BITS
  if (openedIndexes.length >= bitsTotalCount || openedIndexes.includes(tile)) return hints
  const bitsOpenedIndexes = [...openedIndexes, tile]
  const bitsOpenedCount = bitsOpenedIndexes.length
  const BITS = {
    ...hints.BITS,
    bitsOpenedIndexes,
    bitsOpenedCount,
    isUsed: bitsOpenedCount === bitsTotalCount,
  }
  return { ...hints, BITS }
}

export const usedHintCount = (hints: PuzzleHints): number =>
  Object.values(hints).filter(({ isUsed }) => isUsed).length

/** Returns the first unused hint. */
export const nextHint = (hints: PuzzleHints): PuzzleHint | undefined =>
  hintTypes.map((type) => hints[type]).find(({ isUsed }) => !isUsed)
