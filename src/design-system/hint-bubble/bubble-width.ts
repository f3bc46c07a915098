/** Left and right of the words, and a little more, so that no line breaks by a hair. */
const padding = 18 + 18 + 10
const oneLine = 190

/**
 * How wide a bubble is, so that a long hint falls into two lines of about equal length. `measure` gives the width of
 * a line.
 */
export function hintBubbleWidth(text: string, measure: (line: string) => number): number {
  return measure(widestLine(text, measure)) + padding
}

function widestLine(text: string, measure: (line: string) => number): string {
  if (text.includes('\n')) return longest(text.split('\n'))
  if (measure(text) + padding < oneLine) return text
  const words = text.split(' ').map((word) => `${word} `)
  const half = Math.ceil(words.length / 2) - 1
  return longest([words.slice(0, half).join(''), words.slice(half).join('')])
}

function longest(lines: readonly string[]): string {
  return lines.reduce((best, line) => (line.length >= best.length ? line : best))
}
