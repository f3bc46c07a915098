import { type Colour, type Part, world } from '../../bricks/world'

/**
 * For each part number, the colours in which a built-in idea uses the part. There are pictures in these
 * colours only.
 */
let renderedColoursByPart: ReadonlyMap<string, ReadonlySet<string>> | undefined

function renderedColours(part: string): ReadonlySet<string> {
  if (!renderedColoursByPart) {
    const colours = new Map<string, Set<string>>()
    for (const idea of world().ideas.values())
      for (const { part: number, colour } of idea.parts)
        colours.set(number, (colours.get(number) ?? new Set()).add(colour))
    renderedColoursByPart = colours
  }
  return renderedColoursByPart.get(part) ?? new Set()
}

/** Colour in which parts are shown if their colour doesn't matter. */
export const catalogueColour = 'Light Bluish Gray'

export function colouredPicture({ number, picture }: Part, colour: string): string {
  if (colour === catalogueColour) return picture
  return `parts/${number}/${colour.toLowerCase().replace(/[^a-z]+/g, '-')}.webp`
}

/**
 * Returns the part's picture in the colour that is closest to the photographed `rgb`. Only considers colours
 * of `family`.
 */
export function closestColourPicture(part: Part, family: string, rgb: readonly number[]): string {
  const colours = [...renderedColours(part.number)].flatMap((name) => world().colours.get(name) ?? [])
  const shades = colours.filter((colour) => colour.family === family)
  const closest = closestColour(shades, rgb)
  return closest ? colouredPicture(part, closest.name) : part.picture
}

/** Returns undefined if `colours` is empty. */
export function closestColour(colours: readonly Colour[], rgb: readonly number[]): Colour | undefined {
  let closest: Colour | undefined
  let smallestDistance = Infinity
  for (const colour of colours) {
    const distance = colour.rgb.reduce((sum, value, channel) => sum + (value - (rgb[channel] ?? 0)) ** 2, 0)
    if (distance < smallestDistance) [closest, smallestDistance] = [colour, distance]
  }
  return closest
}
