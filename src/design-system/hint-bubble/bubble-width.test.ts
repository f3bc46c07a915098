import { expect, test } from 'vitest'
import { hintBubbleWidth } from './bubble-width'

test.each([
  ['a short hint stays on one line', 'Tap a brick', 110 + 46],
  ['a long one is as wide as the longer half', 'Check all the remaining', 180 + 46],
  ['its own line breaks hold', 'Tap on a brick to\nhighlight it on the scan', 240 + 46],
  ['a long word cannot be parted', 'Höchstgeschwindigkeit', 220 + 46],
])('%s', (_, text, width) => {
  expect(hintBubbleWidth(text, (line) => line.length * 10)).toBe(width)
})
