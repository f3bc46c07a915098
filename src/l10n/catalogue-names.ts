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

/** Numbers and sizes, as in "Plate 1 x 3 with 2 Studs". The texts have `%d` in their place. */
const numbersPattern = /\d[\d x/-]*\d|\d/g

/**
 * Translates a name that the server sends in English, such as a part, a colour or a theme. Names without a
 * translation stay as they are.
 */
export function catalogueName(t: (text: Text) => string, name: string): string {
  const text = t(name.replace(numbersPattern, '%d') as Text)
  return (name.match(numbersPattern) ?? []).reduce((text, number) => text.replace('%d', number), text)
}
