import { expect, test } from 'vitest'
import common from '../../tools/studio/common.json'
import { match } from '../topics/ideas/match'
import { canBuild } from '../topics/puzzles/puzzle'
import { world } from './world'

/** Parts with how many of a thousand bricks they are in families' boxes. */
const parts = Object.entries(common)

/** Handfuls of so many bricks, each out of another family's box. The same ones every time. */
function draw(handfuls: number, size: number): Map<string, number>[] {
  let seed = size
  const chance = () => {
    seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0
    return (seed + 0.5) / 2 ** 32
  }
  const normal = () => Math.sqrt(-2 * Math.log(chance())) * Math.cos(2 * Math.PI * chance())
  return Array.from({ length: handfuls }, () => {
    let sum = 0
    // Each family has more of some parts than others have.
    const box = parts.map(([part, many]) => ({ part, upTo: (sum += many * Math.exp(0.8 * normal())) }))
    const stock = new Map<string, number>()
    for (let taken = 0; taken < size; taken++) {
      const at = chance() * sum
      const { part } = box.find(({ upTo }) => upTo >= at)!
      stock.set(part, (stock.get(part) ?? 0) + 1)
    }
    return stock
  })
}

test('a handful suffices for something to build and for puzzles to solve', () => {
  const { ideas, decks } = world()
  const open = [...ideas.values()].filter(({ secret }) => !secret)
  const puzzles = decks.flatMap((deck) => deck.puzzles)
  const shares = Object.fromEntries(
    [20, 30, 50].map((size) => {
      const found = draw(2000, size).map((stock) => ({
        idea: open.some((idea) => match(idea, stock, null).count === idea.partCount),
        cards: puzzles.filter((puzzle) => canBuild(puzzle, stock)).length,
      }))
      const share = (holds: (one: (typeof found)[number]) => boolean) =>
        Math.round((100 * found.filter(holds).length) / found.length)
      return [
        `${size} bricks`,
        {
          'an idea': share(({ idea }) => idea),
          'a card': share(({ cards }) => cards >= 1),
          'four cards': share(({ cards }) => cards >= 4),
        },
      ]
    }),
  )
  console.table(shares) // in percent
  expect(shares['20 bricks']!['an idea']).toBeGreaterThanOrEqual(50)
  expect(shares['30 bricks']!['an idea']).toBeGreaterThanOrEqual(80)
  expect(shares['30 bricks']!['a card']).toBeGreaterThanOrEqual(70)
  expect(shares['30 bricks']!['four cards']).toBeGreaterThanOrEqual(25)
})
