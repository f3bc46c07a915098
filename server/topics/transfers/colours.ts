import { world, type Colour } from '../../bricks/world'
import { closestColour } from '../parts/pictures'

/** Colour numbers in the part lists of other websites, by the name of the colour. */
export const colourNumbers: Record<string, number> = {
  White: 15,
  Black: 0,
  'Light Bluish Gray': 71,
  'Dark Bluish Gray': 72,
  Red: 4,
  'Dark Red': 320,
  Coral: 1050,
  Orange: 25,
  'Dark Orange': 484,
  'Bright Light Orange': 191,
  Yellow: 14,
  'Bright Light Yellow': 226,
  Blue: 1,
  'Dark Blue': 272,
  'Medium Blue': 73,
  'Bright Light Blue': 212,
  'Sand Blue': 379,
  'Dark Azure': 321,
  Green: 2,
  'Dark Green': 288,
  'Bright Green': 10,
  Lime: 27,
  'Sand Green': 378,
  'Olive Green': 330,
  'Medium Azure': 322,
  'Light Aqua': 323,
  'Dark Turquoise': 3,
  Tan: 19,
  'Dark Tan': 28,
  'Reddish Brown': 70,
  'Dark Brown': 308,
  Nougat: 92,
  'Medium Nougat': 84,
  'Dark Purple': 85,
  'Medium Lavender': 30,
  Lavender: 31,
  'Bright Pink': 29,
  'Light Pink': 77,
  'Dark Pink': 5,
  Magenta: 26,
  'Trans-Clear': 47,
  'Trans-Black': 40,
  'Trans-Red': 36,
  'Trans-Orange': 182,
  'Trans-Yellow': 46,
  'Trans-Light Blue': 41,
  'Trans-Dark Blue': 33,
  'Trans-Green': 34,
}

/** The usual shades of each colour family. */
const usualShades = new Set([
  ...['White', 'Black', 'Light Bluish Gray', 'Dark Bluish Gray', 'Red', 'Orange', 'Yellow', 'Blue', 'Green'],
  ...['Medium Azure', 'Tan', 'Reddish Brown', 'Dark Purple', 'Bright Pink'],
])

/**
 * Returns the brick colour that is closest to the recognised one. `rgb`: JSON list. `family`: the colour
 * family. If the user has corrected it, the recognised shade was wrong too, so the result is a usual one.
 */
export function findNearestColour(rgb: string, family: string, isTransparent: boolean): Colour {
  const recognised = JSON.parse(rgb) as number[]
  const candidates = [...world().colours.values()].filter(({ transparent }) => transparent === isTransparent)
  const closest = closestColour(candidates, recognised)!
  if (closest.family === family) return closest
  const sameFamily = candidates.filter((colour) => colour.family === family)
  const usual = sameFamily.filter(({ name }) => usualShades.has(name))
  return closestColour(usual.length ? usual : sameFamily, recognised) ?? closest
}
