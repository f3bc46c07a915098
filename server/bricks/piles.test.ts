import { expect, test } from 'vitest'
import common from '../../tools/studio/common.json'
import { matchIdea } from '../topics/ideas/match'
import { canBuild } from '../topics/puzzles/puzzle'
import { world } from './world'

/** Frequency of each part among a thousand bricks of an average household. */
const partFrequencies = Object.entries(common)

/**
 * Draws `count` random piles of `size` bricks, each from the collection of a different household. Always
 * returns the same piles.
 */
function drawRandomPiles(count: number, size: number): Map<string, number>[] {
  let seed = size
  const random = () => {
    seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0
    return (seed + 0.5) / 2 ** 32
  }
  const randomNormal = () => Math.sqrt(-2 * Math.log(random())) * Math.cos(2 * Math.PI * random())
  return Array.from({ length: count }, () => {
    let sum = 0
    // Varies the frequencies, because each household owns the parts in different proportions.
    const box = partFrequencies.map(([part, frequency]) => ({
      part,
      cumulative: (sum += frequency * Math.exp(0.8 * randomNormal())),
    }))
    const stock = new Map<string, number>()
    for (let drawn = 0; drawn < size; drawn++) {
      const position = random() * sum
      const { part } = box.find(({ cumulative }) => cumulative >= position)!
      stock.set(part, (stock.get(part) ?? 0) + 1)
    }
    return stock
  })
}

test('every part of the catalogue has a frequency', () => {
  expect(Object.keys(common).toSorted()).toEqual([...world().parts.keys()].toSorted())
})

test('a few dozen bricks are usually enough for an idea and for puzzles', () => {
  const { ideas, albums } = world()
  const publicIdeas = [...ideas.values()].filter(({ secret }) => !secret)
  const puzzles = albums.flatMap(({ puzzles }) => puzzles)
  const shares = Object.fromEntries(
    [20, 30, 50].map((size) => {
      const results = drawRandomPiles(2000, size).map((stock) => ({
        idea: publicIdeas.some((idea) => matchIdea(idea, stock, null).count === idea.partCount),
        cards: puzzles.filter((puzzle) => canBuild(puzzle, stock)).length,
      }))
      const share = (condition: (result: (typeof results)[number]) => boolean) =>
        Math.round((100 * results.filter(condition).length) / results.length)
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
  // The limits are below the real shares, because adding a part to the catalogue changes all random piles.
  expect(shares['20 bricks']!['an idea']).toBeGreaterThanOrEqual(60)
  expect(shares['30 bricks']!['an idea']).toBeGreaterThanOrEqual(90)
  expect(shares['30 bricks']!['a card']).toBeGreaterThanOrEqual(67)
  expect(shares['30 bricks']!['four cards']).toBeGreaterThanOrEqual(22)
})
