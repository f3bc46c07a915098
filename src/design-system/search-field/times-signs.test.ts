import { expect, test } from 'vitest'
import { withTimesSigns } from './times-signs'

test.each([
  ['2x4', '2×4'],
  ['1x2x3', '1×2×3'],
  ['brick 1 X 2', 'brick 1 × 2'],
  ['2x', '2x'],
  ['axle 3x box', 'axle 3x box'],
])('%s is searched as %s', (typed, searched) => {
  expect(withTimesSigns(typed)).toBe(searched)
})
