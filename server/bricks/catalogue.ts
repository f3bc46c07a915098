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
   * The size in the name, such as "2×4". Otherwise, the studs that the part covers when it lies on its side:
   * an axle of length 3 has the size "1×3".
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
    /** Width and depth are in studs, the height is in plates. */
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
    parts: parts.map((part) => ({
      number: part.number,
      name: part.name,
      category: part.category,
      group: part.group,
      size: sizeOf(part),
      picture: `parts/${part.number}.webp`,
    })),
    colours: colours.map(({ name, hex, transparent, family }) => ({
      name,
      rgb: [1, 3, 5].map((start) => parseInt(hex.slice(start, start + 2), 16)) as [number, number, number],
      family,
      transparent,
    })),
  }
}

/** Sides in the name of a part, as in "Slope 2 x 1 x 3". The height is only used if it is above 1. */
const sizePattern = /\d+ x \d+(?: x (?!1\b)\d+)?/
const studsPerPlate = 0.4

function sizeOf({ name, width, depth, height }: CatalogueFile['parts'][number]): string {
  const [sizeInName] = sizePattern.exec(name) ?? []
  if (sizeInName) return sizeInName.replaceAll(' x ', '×')
  const [length, breadth] = [width, depth, height * studsPerPlate].sort((a, b) => b - a)
  return [breadth!, length!].map((side) => Math.max(1, Math.round(side))).join('×')
}
