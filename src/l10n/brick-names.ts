import type { Text } from './languages'

/** Names that the server sends in English only. */
export const partGroups = [
  'Bricks',
  'Plates',
  'Technic',
  'Transport',
  'Functional',
  'Building',
  'Outdoor',
  'Minifigs',
] as const satisfies readonly Text[]

/** Finer than the groups. */
const partCategories = [
  'Slopes',
  'Curved Slopes',
  'Round',
  'Tiles',
  'Brackets',
  'Clips and Bars',
  'Arches',
  'Windows and Doors',
  'Panels and Fences',
  'Plants',
  'Figures',
  'Beams and Axles',
  'Wheels',
] as const satisfies readonly Text[]

export const colourFamilies = [
  'Reds',
  'Oranges',
  'Yellows',
  'Blues',
  'Greens',
  'Turquoises',
  'Browns',
  'Purples',
  'Pinks',
  'Blacks',
  'Grays',
  'Whites',
] as const satisfies readonly Text[]

/** Where a pile keeps bricks that belong to no group. */
const otherGroups = ['Unrecognized', 'Unknown', 'Removed'] as const satisfies readonly Text[]

const known: readonly Text[] = [...partGroups, ...partCategories, ...otherGroups, ...colourFamilies]

/** A group or category of parts or a family of colours in the chosen language; any other is called as the server calls it. */
export function brickName(t: (text: Text) => string, name: string): string {
  const text = known.find((text) => text === name)
  return text ? t(text) : name
}
