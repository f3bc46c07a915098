import { describe, expect, it } from 'vitest'
import { layoutRows, visibleRows, scrollCorrection } from './row-layout'

/** `a100 b50`: rows with their heights. */
function rows(text: string, gap = 0) {
  const all = text.split(' ').filter(Boolean)
  const heightOf = (_: string, index: number) => Number(all[index]!.slice(1))
  return layoutRows(
    all.map((row) => row[0]!),
    heightOf,
    gap,
  )
}

describe('rows that are seen', () => {
  it.each([
    { sight: [0, 110], seen: [0, 1] },
    { sight: [99, 99], seen: [0, 0] },
    // In the gap below the first row.
    { sight: [105, 170], seen: [0, 2] },
    { sight: [-500, -100], seen: [0, 0] },
    { sight: [5000, 6000], seen: [2, 2] },
  ])('between $sight are $seen', ({ sight: [from, to], seen }) => {
    expect(visibleRows(rows('a100 b50 c100', 10), { from: from!, to: to! })).toEqual(seen)
  })
})

describe('what is seen stays where it is', () => {
  const before = 'a100 b100 c100 d100 e100 f100'
  // The rows c and d are seen.
  const sight = { from: 210, to: 390 }
  it.each([
    { change: 'a row above turns out higher', after: 'a100 b130 c100 d100 e100 f100', shift: 30 },
    { change: 'rows come above', after: 'x100 y50 a100 b100 c100 d100 e100 f100', shift: 150 },
    { change: 'a row above goes', after: 'b100 c100 d100 e100 f100', shift: -100 },
    { change: 'the first seen row goes', after: 'a100 b100 d100 e100 f100', shift: -100 },
    { change: 'the second seen row goes', after: 'a100 b100 c100 e100 f100', shift: 0 },
    { change: 'a seen row grows', after: 'a100 b100 c180 d100 e100 f100', shift: 0 },
    { change: 'a seen row is sorted elsewhere', after: 'a100 b100 d100 e100 f100 c100', shift: -100 },
    { change: 'rows below change', after: 'a100 b100 c100 d100 x10', shift: 0 },
    { change: 'another list takes its place', after: 'x100 y100 z100', shift: 0 },
    { change: 'the list is emptied', after: '', shift: 0 },
  ])('when $change', ({ after, shift }) => {
    expect(scrollCorrection(rows(before), rows(after), sight)).toBe(shift)
  })

  it('but new rows at the beginning show for those who are there', () => {
    expect(scrollCorrection(rows(before), rows(`x50 ${before}`), { from: -20, to: 300 })).toBe(0)
  })
})
