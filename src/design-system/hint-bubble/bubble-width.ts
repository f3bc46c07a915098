/** Padding on both sides, plus 2 px against line breaks caused by rounding. */
const paddingPx = 18 + 18 + 2
const maxSingleLinePx = 190

/**
 * Returns the width of a bubble in pixels. Long hints are split into two lines of similar length. `measure`:
 * returns the width of a line.
 */
export function hintBubbleWidth(text: string, measure: (line: string) => number): number {
  const widest = (lines: readonly string[]) => Math.max(...lines.map(measure))
  if (text.includes('\n')) return widest(text.split('\n')) + paddingPx

  const singleLineWidth = measure(text) + paddingPx
  if (singleLineWidth < maxSingleLinePx) return singleLineWidth
  const words = text.split(' ')
  const splits = words.slice(1).map((_, index) => [words.slice(0, index + 1), words.slice(index + 1)])
  return Math.min(
    singleLineWidth,
    ...splits.map((lines) => widest(lines.map((line) => line.join(' '))) + paddingPx),
  )
}
