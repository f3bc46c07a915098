import { expect, test } from 'vitest'
import { hintBubbleWidth } from './bubble-width'

test.each([
  ['a short hint stays on one line', 'Tap a brick', 'Tap a brick'],
  [
    'a long hint is split into two lines',
    'Tap on a brick to highlight it on the scan',
    'highlight it on the scan',
  ],
  ['line breaks in the text are kept', 'Tap\non a brick to highlight it', 'on a brick to highlight it'],
  ['a long word is not split', 'Höchstgeschwindigkeitsrausch', 'Höchstgeschwindigkeitsrausch'],
])('%s', (_, text, widestLine) => {
  // 38 is the padding: "Tap a brick" has 11 characters, so 110 + 38 = 148.
  expect(hintBubbleWidth(text, (line) => line.length * 10)).toBe(widestLine.length * 10 + 38)
})
