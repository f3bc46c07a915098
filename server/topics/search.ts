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

/** Of nouns in German, English, French and Spanish: "Häuser", "boxes", "bateaux". */
const pluralEnding = /^(?:e[nrs]?|[nsx])$/
/** Russian ones change with number and case: "утки", "утку". */
const russianEnding = /(?<=\p{Script=Cyrillic}{3})[аеиоуыэюяь]+$/u

/** Whether each wanted word begins one of the others, or is its plural. */
export function matches(wanted: readonly string[], words: readonly string[]): boolean {
  return wanted.every((part) => words.some(meaning(part)))
}

function meaning(wanted: string): (word: string) => boolean {
  // Chinese sets no blanks between words.
  if (/\p{Script=Han}/u.test(wanted)) return (word) => word.includes(wanted)
  const start = wanted.replace(russianEnding, '')
  return (word) =>
    word.startsWith(start) ||
    (word.length > 2 && wanted.startsWith(word) && pluralEnding.test(wanted.slice(word.length)))
}
