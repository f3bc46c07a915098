/** Small letters without accents; sizes such as "2 x 4" become one word, "2×4". */
export function toWords(text: string): string[] {
  return text
    .slice(0, 200)
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(/(?<=\d)\s*[x×]\s*(?=\d|$)/g, '×')
    .split(/[^\p{L}\p{N}×]+/u)
    .filter(Boolean)
}

/** Whether each wanted word begins one of the others. */
export function matches(wanted: readonly string[], words: readonly string[]): boolean {
  return wanted.every((start) => words.some((word) => word.startsWith(start)))
}
