/** Invisible character after which a line may break. */
const zeroWidthSpace = '\u200b'
/** Shorter clauses fit on one line. */
const longClausePattern = /\p{Script=Han}{8,}/gu
/**
 * Minimum number of characters between a break and either end of the clause. Otherwise, a line could consist
 * of a single character.
 */
const minEdgeCharacters = 4
/** Particles, which belong to the word before them. */
const particles = '的地得了着过'

const cache = new Map<string, string>()
let segmenter: Intl.Segmenter | undefined

/**
 * Chinese has no spaces, so browsers would break lines after any character. CSS limits this to the end of a
 * clause; this function also allows breaks after the words of a long clause.
 */
export function withWordBreaks(text: string): string {
  // Older browsers lack `Intl.Segmenter`.
  if (!('Segmenter' in Intl)) return text
  return text.replace(longClausePattern, (clause) => {
    const withBreaks = cache.get(clause) ?? insertWordBreaks(clause)
    cache.set(clause, withBreaks)
    return withBreaks
  })
}

function insertWordBreaks(clause: string): string {
  segmenter ??= new Intl.Segmenter('zh', { granularity: 'word' })
  let previousWord = ''
  return Array.from(segmenter.segment(clause), ({ segment: word, index }) => {
    const isEdge = index < minEdgeCharacters || index > clause.length - minEdgeCharacters
    // A single character usually belongs to the word after it, and a repeated word is one expression.
    const belongsToPrevious =
      word === previousWord ||
      particles.includes(word) ||
      (previousWord.length === 1 && !particles.includes(previousWord))
    previousWord = word
    return isEdge || belongsToPrevious ? word : zeroWidthSpace + word
  }).join('')
}
