/** Nobody sees it, but a line may end there. */
const zeroWidthSpace = '\u200b'
/** What is shorter fits on a line. */
const longClausePattern = /\p{Script=Han}{8,}/gu
/** Signs, so that none stands on a line alone. */
const minEdgeCharacters = 4
/** These belong to what stands before them. */
const particles = '的地得了着过'

const cache = new Map<string, string>()
let segmenter: Intl.Segmenter | undefined

/**
 * Chinese has no blanks between words, and a browser ends its lines anywhere. The styles let them end only after a
 * clause; this lets them end after a word of a long one too.
 */
export function withWordBreaks(text: string): string {
  // Older browsers know no words.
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
    // A single sign mostly begins what follows, and a word that is said twice is one.
    const belongsToPrevious =
      word === previousWord ||
      particles.includes(word) ||
      (previousWord.length === 1 && !particles.includes(previousWord))
    previousWord = word
    return isEdge || belongsToPrevious ? word : zeroWidthSpace + word
  }).join('')
}
