/** "2x4" becomes "2×4"; the x of a word stays. */
export function withTimesSigns(text: string): string {
  return text.replace(/(?<=\d ?)x(?= ?\d)/gi, '×')
}
