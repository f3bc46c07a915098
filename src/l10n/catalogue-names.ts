import type { Text } from './languages'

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

/** Sizes and counts, as in "Plate 1 x 3 with 2 Studs". */
const numbersPattern = /\d[\d x/-]*\d|\d/g

/**
 * What the server names in English, in the chosen language: a part, a group or category of parts, a colour or its
 * family, a theme of sets, a deck of puzzles or how rare they are. Anything else is called as the server calls it.
 */
export function catalogueName(t: (text: Text) => string, name: string): string {
  const text = t(name.replace(numbersPattern, '%d') as Text)
  return (name.match(numbersPattern) ?? []).reduce((text, number) => text.replace('%d', number), text)
}
