import { describe, expect, it } from 'vitest'
import { layoutRows, visibleRows, scrollCorrection } from './row-layout'

/** Creates a layout from a text such as `a100 b50`: the key and height of each row. */
function rows(text: string, gap = 0) {
  const all = text.split(' ').filter(Boolean)
  const heightOf = (_: string, index: number) => Number(all[index]!.slice(1))
  return layoutRows(
    all.map((row) => row[0]!),
    heightOf,
    gap,
  )
}

describe('visible rows', () => {
  it.each([
    { visible: [0, 110], expected: [0, 1] },
    { visible: [99, 99], expected: [0, 0] },
    // In the gap below the first row.
    { visible: [105, 170], expected: [0, 2] },
    { visible: [-500, -100], expected: [0, 0] },
    { visible: [5000, 6000], expected: [2, 2] },
  ])('in the range $visible are $expected', ({ visible: [from, to], expected }) => {
    expect(visibleRows(rows('a100 b50 c100', 10), { from: from!, to: to! })).toEqual(expected)
  })
})

describe('visible rows keep their position', () => {
  const before = 'a100 b100 c100 d100 e100 f100'
  // The rows c and d are visible.
  const visible = { from: 210, to: 390 }
  it.each([
    { change: 'a row above grows', after: 'a100 b130 c100 d100 e100 f100', shift: 30 },
    { change: 'rows are added above', after: 'x100 y50 a100 b100 c100 d100 e100 f100', shift: 150 },
    { change: 'a row above is removed', after: 'b100 c100 d100 e100 f100', shift: -100 },
    { change: 'the first visible row is removed', after: 'a100 b100 d100 e100 f100', shift: -100 },
    { change: 'the second visible row is removed', after: 'a100 b100 c100 e100 f100', shift: 0 },
    { change: 'a visible row grows', after: 'a100 b100 c180 d100 e100 f100', shift: 0 },
    {
      change: 'a visible row moves to another position',
      after: 'a100 b100 d100 e100 f100 c100',
      shift: -100,
    },
    { change: 'rows below change', after: 'a100 b100 c100 d100 x10', shift: 0 },
    { change: 'another list replaces it', after: 'x100 y100 z100', shift: 0 },
    { change: 'the list is emptied', after: '', shift: 0 },
  ])('when $change', ({ after, shift }) => {
    expect(scrollCorrection(rows(before), rows(after), visible)).toBe(shift)
  })

  it('does not scroll past new rows at the top of the list', () => {
    expect(scrollCorrection(rows(before), rows(`x50 ${before}`), { from: -20, to: 300 })).toBe(0)
  })
})
