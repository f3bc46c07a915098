/** Small letters without accents; sizes such as "2 x 4" become one word, "2×4". */
export function toWords(text: string): string[] {
  const words = text
    .slice(0, 200)
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/(?<=\d)\s*[x×]\s*(?=\d|$)/g, '×')
    .split(/[^\p{L}\p{N}×]+/u)
    .filter(Boolean)
  // "?" asks for something that nothing is called, not for everything.
  return words.length || !text.trim() ? words : [text.trim()]
}

/** Whether each wanted word begins one of the others. */
export function matches(wanted: readonly string[], words: readonly string[]): boolean {
  return wanted.every((start) => words.some((word) => word.startsWith(start)))
}
