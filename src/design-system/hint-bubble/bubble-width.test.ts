import { expect, test } from 'vitest'
import { hintBubbleWidth } from './bubble-width'

test.each([
  ['a short hint stays on one line', 'Tap a brick', 'Tap a brick'],
  [
    'a long one falls into two lines',
    'Tap on a brick to highlight it on the scan',
    'highlight it on the scan',
  ],
  ['its own line breaks hold', 'Tap\non a brick to highlight it', 'on a brick to highlight it'],
  ['a long word cannot be parted', 'Höchstgeschwindigkeitsrausch', 'Höchstgeschwindigkeitsrausch'],
])('%s', (_, text, widestLine) => {
  expect(hintBubbleWidth(text, (line) => line.length * 10)).toBe(widestLine.length * 10 + 38)
})
