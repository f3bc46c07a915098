import { colourFamilies, partGroups } from '../../src/l10n/catalogue-names'
import { readData } from './data'

export { colourFamilies, partGroups }

type PartGroupName = (typeof partGroups)[number]

export type ColourFamily = (typeof colourFamilies)[number]

export interface Part {
  readonly number: string
  readonly name: string
  readonly category: string
  readonly group: PartGroupName
  /**
   * Depth and width in studs, such as "2×4". A third number is the height in bricks, given only if it is a
   * whole number above 1.
   */
  readonly size: string
  readonly picture: string
}

export interface Colour {
  readonly name: string
  readonly rgb: readonly [number, number, number]
  readonly family: ColourFamily
  readonly transparent: boolean
}

interface CatalogueFile {
  merged: Record<string, string>
  parts: {
    number: string
    name: string
    category: string
    group: PartGroupName
    width: number
    depth: number
    height: number
  }[]
  colours: { name: string; hex: string; transparent: boolean; family: ColourFamily }[]
}

export function readCatalogue(): { parts: Part[]; mergedParts: Map<string, string>; colours: Colour[] } {
  const { parts, merged, colours } = readData<CatalogueFile>('catalogue.json')
  return {
    mergedParts: new Map(Object.entries(merged)),
    parts: parts.map(({ number, name, category, group, width, depth, height }) => ({
      number,
      name,
      category,
      group,
      size: sizeOf(width, depth, height),
      picture: `parts/${number}.webp`,
    })),
    colours: colours.map(({ name, hex, transparent, family }) => ({
      name,
      rgb: [1, 3, 5].map((start) => parseInt(hex.slice(start, start + 2), 16)) as [number, number, number],
      family,
      transparent,
    })),
  }
}

function sizeOf(width: number, depth: number, heightInPlates: number): string {
  const studs = [depth, width].map((length) => Math.max(1, Math.round(length)))
  const isTall = heightInPlates > 3 && heightInPlates % 3 === 0
  return (isTall ? [...studs, heightInPlates / 3] : studs).join('×')
}
