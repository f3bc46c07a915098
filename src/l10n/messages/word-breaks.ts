/** Nobody sees it, but a line may end there. */
const zeroWidthSpace = '\u200b'
/** What is shorter fits on a line. */
const longClause = /\p{Script=Han}{8,}/gu
/** Signs, so that none stands on a line alone. */
const minEdgeCharacters = 4
/** These belong to what stands before them. */
const particles = '的地得了着过'

const known = new Map<string, string>()
let words: Intl.Segmenter | undefined

/**
 * Chinese has no blanks between words, and a browser ends its lines anywhere. The styles let them end only after a
 * clause; this lets them end after a word of a long one too.
 */
export function withWordBreaks(text: string): string {
  // Older browsers know no words.
  if (!('Segmenter' in Intl)) return text
  return text.replace(longClause, (clause) => {
    const found = known.get(clause) ?? divided(clause)
    known.set(clause, found)
    return found
  })
}

function divided(clause: string): string {
  words ??= new Intl.Segmenter('zh', { granularity: 'word' })
  let last = ''
  return Array.from(words.segment(clause), ({ segment: word, index }) => {
    const isEdge = index < minEdgeCharacters || index > clause.length - minEdgeCharacters
    // A single sign mostly begins what follows, and a word that is said twice is one.
    const isBound =
      word === last || particles.includes(word) || (last.length === 1 && !particles.includes(last))
    last = word
    return isEdge || isBound ? word : zeroWidthSpace + word
  }).join('')
}
