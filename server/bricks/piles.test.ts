import { readFileSync, readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { match } from '../topics/ideas/match'
import { canBuild } from '../topics/puzzles/puzzle'
import { world } from './world'

const folder = new URL('samples/', import.meta.url)
const piles = readdirSync(folder)
  .filter((file) => file.endsWith('.json'))
  .map((file) => JSON.parse(readFileSync(new URL(file, folder), 'utf8')) as { pieces: { part: string }[] })
  .map(({ pieces }) => pieces.map(({ part }) => part))

/** So many draws of so many bricks, as many from each pile that is large enough. The same ones every time. */
function draw(draws: number, size: number): Map<string, number>[] {
  let seed = size
  const upTo = (end: number) => {
    seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((seed / 2 ** 32) * end)
  }
  const large = piles.filter(({ length }) => length >= size)
  return Array.from({ length: draws }, (_, i) => {
    const left = [...large[i % large.length]!]
    const stock = new Map<string, number>()
    for (let taken = 0; taken < size; taken++) {
      const [part] = left.splice(upTo(left.length), 1)
      stock.set(part!, (stock.get(part!) ?? 0) + 1)
    }
    return stock
  })
}

test('small piles find something to build and puzzles to solve', () => {
  const { ideas, decks } = world()
  const open = [...ideas.values()].filter(({ secret }) => !secret)
  const puzzles = decks.flatMap((deck) => deck.puzzles)
  const shares = Object.fromEntries(
    [15, 20, 30, 50].map((size) => {
      const found = draw(2000, size).map((stock) => ({
        ideas: open.filter((idea) => match(idea, stock, null).count >= 0.8 * idea.partCount).length,
        cards: puzzles.filter((puzzle) => canBuild(puzzle, stock)).length,
      }))
      const share = (kind: 'ideas' | 'cards', least: number) =>
        Math.round((100 * found.filter((one) => one[kind] >= least).length) / found.length)
      return [
        `${size} bricks`,
        {
          'an idea': share('ideas', 1),
          'six ideas': share('ideas', 6),
          'a card': share('cards', 1),
          'four cards': share('cards', 4),
        },
      ]
    }),
  )
  console.table(shares) // in percent
  expect(shares['20 bricks']!['an idea']).toBeGreaterThanOrEqual(90)
  expect(shares['30 bricks']!['a card']).toBeGreaterThanOrEqual(90)
  expect(shares['30 bricks']!['four cards']).toBeGreaterThanOrEqual(50)
})
