import { expect, it } from 'vitest'
import { brick } from '../bricks/testing'
import { TakenBricks } from './taken-bricks'

const [own, other] = [brick('own'), brick('of another build')]
const saved = Promise.resolve(true)
const failed = Promise.resolve(false)

it.each([
  {
    does: 'takes a brick of another build',
    steps: [
      [other, false, saved],
      [other, true, saved],
    ],
    count: 2,
  },
  { does: 'fails to put back a brick of another build', steps: [[other, false, failed]], count: 1 },
  {
    does: 'takes it while putting it back is being saved',
    steps: [
      [other, false, saved, 'pending'],
      [other, true, saved],
    ],
    count: 2,
  },
  { does: 'fails to take a brick', steps: [[other, true, failed]], count: 1 },
  { does: 'fails to put back an own brick', steps: [[own, false, failed]], count: 1 },
  { does: 'puts back an own brick', steps: [[own, false, saved]], count: 0 },
] as const)('counts the bricks when the user $does', async ({ steps, count }) => {
  const recorded = new Set(['own'])
  const taken = new TakenBricks(['own'], ({ partId }, isTaken) =>
    isTaken ? recorded.add(partId) : recorded.delete(partId),
  )
  const pending: Promise<void>[] = []
  for (const [each, isTaken, saving, isPending] of steps) {
    pending.push(taken.brickToggled(each, isTaken, saving))
    if (!isPending) await Promise.all(pending)
  }
  expect(taken.state.ids.size).toBe(count)
  expect(taken.state.ids).toEqual(recorded)
})
