/**
 * Matches what separates the numbers of a size, as in "2x4", "2 by 4" or "2 на 4". The second "х" in the
 * pattern is Cyrillic.
 */
const sizeSeparator = /(?<=\d)\s*(?:[x×х*]|by|mal|por|par|на|乘以?)\s*(?=\d|$)/g

/**
 * Splits a text into lower-case words without accents, "ß" and "œ". A size such as "2 x 4" becomes one word:
 * "2×4".
 */
export function toSearchWords(text: string): string[] {
  const words = text
    .slice(0, 200)
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .toLowerCase()
    .replaceAll('ß', 'ss')
    .replaceAll('œ', 'oe')
    .replace(sizeSeparator, '×')
    // Removes the Chinese "的", which may be left out between two words.
    .replaceAll('的', '')
    // Separates words and numbers, because Chinese texts have no space between them.
    .replace(/(?<=\p{Script=Han})(?=\d)|(?<=\d)(?=\p{Script=Han})/gu, ' ')
    .split(/[^\p{L}\p{N}×]+/u)
    .filter(Boolean)
  // A search for "?" must find nothing, but an empty list of words would match everything.
  return words.length || !text.trim() ? words : [text.trim()]
}

/** Articles in English, German, Spanish and French, as in "the red 2×4" or "ein Hund". */
const articlePattern = /^(?:an?|the|ein(?:e[nrs]?)?|d(?:er|ie|as|en)|une?|l[ae]s?|el|los)$/

/** Keeps a single "la", because it may be the beginning of a word that the user is still typing. */
export function removeArticles(words: readonly string[]): readonly string[] {
  return words.length > 1 ? words.filter((word) => !articlePattern.test(word)) : words
}

/** Plural endings in German, English, French and Spanish, as in "Häuser", "boxes" and "bateaux". */
const pluralEnding = /^(?:e[nrs]?|[nsx])$/
/** Endings of Russian nouns, which change with number and case, as in "утки" and "утку". */
const russianEnding = /(?<=\p{Script=Cyrillic}{3})[аеиоуыэюяь]+$/u

/** Whether each wanted word is the beginning or the plural of one of `words`. */
export function matchesAllWords(wanted: readonly string[], words: readonly string[]): boolean {
  return wanted.every((wantedWord) => words.some(createWordMatcher(wantedWord)))
}

function createWordMatcher(wanted: string): (word: string) => boolean {
  // Chinese texts have no spaces between words, so the wanted word may begin anywhere.
  if (/\p{Script=Han}/u.test(wanted)) return (word) => word.includes(wanted)
  const stem = wanted.replace(russianEnding, '')
  return (word) =>
    word.startsWith(stem) ||
    (word.length > 2 && wanted.startsWith(word) && pluralEnding.test(wanted.slice(word.length)))
}
