import type { Brick } from '../../../core/models/brick'
import type { ColorSchemeEntry } from '../../pockets'

export type TransparencyFilter = 'any' | 'opaque' | 'transparent'

export interface BrickFilter {
  /** Name of a colour; empty for all colours. */
  readonly colour: string
  readonly transparency: TransparencyFilter
}

interface ColourCount extends ColorSchemeEntry {
  readonly count: number
}

export const noFilter: BrickFilter = { colour: '', transparency: 'any' }

/** Name of a brick's colour for counting and filtering. Bricks without a known colour count as black. */
export function colourOf({ colorName }: Brick): string {
  return colorName || 'Blacks'
}

export function filterBricks(bricks: readonly Brick[], { colour, transparency }: BrickFilter) {
  return bricks.filter(
    (brick) =>
      (transparency === 'any' || brick.isTransparent === (transparency === 'transparent')) &&
      (!colour || colourOf(brick) === colour),
  )
}

/**
 * Returns the colours of the bricks, most frequent first. Removed bricks affect the order, but not the count.
 */
export function countColours(
  bricks: readonly Brick[],
  scheme: readonly ColorSchemeEntry[],
): readonly ColourCount[] {
  const counts = new Map<string, { all: number; available: number; readonly rgb: readonly number[] }>()
  for (const brick of bricks) {
    const name = colourOf(brick)
    let colour = counts.get(name)
    if (!colour) counts.set(name, (colour = { all: 0, available: 0, rgb: brick.color }))
    colour.all++
    if (brick.isAvailable) colour.available++
  }
  return [...counts]
    .sort(([, a], [, b]) => b.all - a.all)
    .map(([name, { available, rgb }]) => ({
      name,
      color: scheme.find((entry) => entry.name === name)?.color ?? `rgb(${rgb.join(' ') || '27 29 32'})`,
      count: available,
    }))
}

/** Returns the filters that the user can select. "any" is offered only if the bricks differ in transparency. */
export function transparencyFiltersFor(bricks: readonly Brick[]): readonly TransparencyFilter[] {
  const isTransparent = bricks.some((brick) => brick.isTransparent)
  const isOpaque = bricks.some((brick) => !brick.isTransparent)
  if (isTransparent && isOpaque) return ['any', 'opaque', 'transparent']
  if (isOpaque) return ['opaque']
  return isTransparent ? ['transparent'] : []
}

/**
 * Replaces a colour or transparency that can no longer be selected, such as a colour that no brick has any
 * more.
 */
export function applicableFilter(
  bricks: readonly Brick[],
  { colour, transparency }: BrickFilter,
): BrickFilter {
  const availableFilters = transparencyFiltersFor(bricks)
  const applicableTransparency = availableFilters.includes(transparency)
    ? transparency
    : (availableFilters[0] ?? 'any')
  const hasColour = filterBricks(bricks, { colour, transparency: applicableTransparency }).length > 0
  return { colour: hasColour ? colour : '', transparency: applicableTransparency }
}
