/**
 * A colour as the server writes it, "#RRGGBB" or "AARRGGBB", for CSS. What is neither, or nothing, is transparent: a
 * wrong colour takes no list down.
 */
export function colourFromHex(text: string): string {
  const [, alpha = 'ff', colour] = /^#?([\da-f]{2})?([\da-f]{6})$/i.exec(text) ?? []
  return colour ? `#${colour}${alpha}` : 'transparent'
}
