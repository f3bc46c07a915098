/** Replaces "2x4" by "2×4". The letter x in words doesn't change. */
export function withTimesSigns(text: string): string {
  return text.replace(/(?<=\d ?)x(?= ?\d)/gi, '×')
}
