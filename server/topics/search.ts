/** What stands between the numbers of a size: "2x4", "2 by 4", "2 на 4". The second "х" is Russian. */
const sizeSeparator = /(?<=\d)\s*(?:[x×х*]|by|mal|por|par|на|乘以?)\s*(?=\d|$)/g

/** Small letters without accents; sizes such as "2 x 4" become one word, "2×4". */
export function toSearchWords(text: string): string[] {
  const words = text
    .slice(0, 200)
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replace(sizeSeparator, '×')
    // Chinese sets no blanks.
    .replace(/(?<=\p{Script=Han})(?=\d)|(?<=\d)(?=\p{Script=Han})/gu, ' ')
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
export function matchesAllWords(wanted: readonly string[], words: readonly string[]): boolean {
  return wanted.every((wantedWord) => words.some(createWordMatcher(wantedWord)))
}

function createWordMatcher(wanted: string): (word: string) => boolean {
  // Chinese sets no blanks between words.
  if (/\p{Script=Han}/u.test(wanted)) return (word) => word.includes(wanted)
  const stem = wanted.replace(russianEnding, '')
  return (word) =>
    word.startsWith(stem) ||
    (word.length > 2 && wanted.startsWith(word) && pluralEnding.test(wanted.slice(word.length)))
}
