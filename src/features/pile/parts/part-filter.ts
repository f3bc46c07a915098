import type { PilePart } from '../../../core/models/pile-part'
import type { ColorSchemeEntry } from '../../pockets'

export type TransparencyFilter = 'any' | 'opaque' | 'transparent'

export interface PartFilter {
  /** Name of a colour; empty for all colours. */
  readonly colour: string
  readonly transparency: TransparencyFilter
}

interface ColourCount extends ColorSchemeEntry {
  readonly count: number
}

export const noFilter: PartFilter = { colour: '', transparency: 'any' }

/** Name of a brick's colour for counting and filtering. Bricks without a known colour count as black. */
export function colourOf({ colorName }: PilePart): string {
  return colorName || 'Blacks'
}

export function filterParts(parts: readonly PilePart[], { colour, transparency }: PartFilter) {
  return parts.filter(
    (part) =>
      (transparency === 'any' || part.isTransparent === (transparency === 'transparent')) &&
      (!colour || colourOf(part) === colour),
  )
}

/**
 * Returns the colours of the bricks, most frequent first. Removed bricks affect the order, but not the count.
 */
export function countColours(
  parts: readonly PilePart[],
  scheme: readonly ColorSchemeEntry[],
): readonly ColourCount[] {
  const counts = new Map<string, { all: number; available: number; readonly rgb: readonly number[] }>()
  for (const part of parts) {
    const name = colourOf(part)
    let colour = counts.get(name)
    if (!colour) counts.set(name, (colour = { all: 0, available: 0, rgb: part.color }))
    colour.all++
    if (part.isAvailable) colour.available++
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
export function transparencyFiltersFor(parts: readonly PilePart[]): readonly TransparencyFilter[] {
  const isTransparent = parts.some((part) => part.isTransparent)
  const isOpaque = parts.some((part) => !part.isTransparent)
  if (isTransparent && isOpaque) return ['any', 'opaque', 'transparent']
  if (isOpaque) return ['opaque']
  return isTransparent ? ['transparent'] : []
}

/**
 * Replaces a colour or transparency that can no longer be selected, such as a colour that no brick has any
 * more.
 */
export function applicableFilter(
  parts: readonly PilePart[],
  { colour, transparency }: PartFilter,
): PartFilter {
  const availableFilters = transparencyFiltersFor(parts)
  const applicableTransparency = availableFilters.includes(transparency)
    ? transparency
    : (availableFilters[0] ?? 'any')
  const hasColour = filterParts(parts, { colour, transparency: applicableTransparency }).length > 0
  return { colour: hasColour ? colour : '', transparency: applicableTransparency }
}
