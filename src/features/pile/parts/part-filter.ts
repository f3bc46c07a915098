import type { PilePart } from '../../../core/models/pile-part'
import type { ColorSchemeEntry } from '../../pockets'

export type TransparencyFilter = 'any' | 'opaque' | 'transparent'

export interface PartFilter {
  /** Empty: all colours. */
  readonly colour: string
  readonly transparency: TransparencyFilter
}

interface ColourCount extends ColorSchemeEntry {
  readonly count: number
}

export const noFilter: PartFilter = { colour: '', transparency: 'any' }

/** The one name under which a brick's colour is counted, shown and chosen. */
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

/** The colours among some bricks, the most frequent first. Removed ones keep a colour's place but don't count. */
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

/** What can be chosen: only what the bricks differ in. */
export function transparencyFiltersFor(parts: readonly PilePart[]): readonly TransparencyFilter[] {
  const isTransparent = parts.some((part) => part.isTransparent)
  const isOpaque = parts.some((part) => !part.isTransparent)
  if (isTransparent && isOpaque) return ['any', 'opaque', 'transparent']
  if (isOpaque) return ['opaque']
  return isTransparent ? ['transparent'] : []
}

/** The same filter as far as the bricks still allow it. */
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
