import { expect, test } from 'vitest'
import { colourFromHex } from './colour-from-hex'

test.each([
  ['#FF0000', '#FF0000ff'],
  ['FF0000', '#FF0000ff'],
  ['80FF0000', '#FF000080'],
  ['', 'transparent'],
  ['#ABC', 'transparent'],
  ['red; background: url(//evil)', 'transparent'],
])('"%s" is drawn as %s', (text, colour) => {
  expect(colourFromHex(text)).toBe(colour)
})
