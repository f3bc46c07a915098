import { type Part, world } from '../../bricks/world'

/** The studio renders a part in every colour that some model uses it in. */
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

/** In which a part is shown where its colour doesn't matter. */
export const catalogueColour = 'Light Bluish Gray'

export function colouredPicture({ number, picture }: Part, colour: string): string {
  if (colour === catalogueColour) return picture
  return `parts/${number}/${colour.toLowerCase().replace(/[^a-z]+/g, '-')}.webp`
}

/** The part as the user has it: in the shade of a colour family that is closest to what was seen. */
export function closestColourPicture(part: Part, family: string, rgb: readonly number[]): string {
  const shades = [...renderedColours(part.number)].flatMap((name) => world().colours.get(name) ?? [])
  const [closest] = shades
    .filter((shade) => shade.family === family)
    .sort((one, other) => squaredDistance(one.rgb, rgb) - squaredDistance(other.rgb, rgb))
  return closest ? colouredPicture(part, closest.name) : part.picture
}

function squaredDistance(one: readonly number[], other: readonly number[]): number {
  return one.reduce((sum, value, channel) => sum + (value - (other[channel] ?? 0)) ** 2, 0)
}
