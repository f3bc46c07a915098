import { expect, it } from 'vitest'
import { brick } from '../bricks/testing'
import { TakenBricks } from './taken-bricks'

const [own, other] = [brick('own'), brick('of another build')]
const [saved, failed] = [true, false]

/** `steps`: brick, whether the user takes it or puts it back, and whether that can be saved. */
it.each([
  {
    does: 'takes a brick of another build',
    count: 2,
    steps: [
      [other, false, saved],
      [other, true, saved],
    ],
  },
  { does: 'fails to take a brick', count: 1, steps: [[other, true, failed]] },
  {
    does: 'fails to take a brick that is put back at once',
    count: 1,
    steps: [
      [other, true, failed],
      [other, false, failed],
    ],
  },
  { does: 'fails to put back a brick of another build', count: 1, steps: [[other, false, failed]] },
  { does: 'puts back an own brick', count: 0, steps: [[own, false, saved]] },
  { does: 'fails to put back an own brick', count: 1, steps: [[own, false, failed]] },
  {
    does: 'fails to put back a brick that is taken again at once',
    count: 1,
    steps: [
      [own, false, failed],
      [own, true, failed],
    ],
  },
] as const)('counts the bricks when the user $does', async ({ steps, count }) => {
  const recorded = new Set(['own'])
  const taken = new TakenBricks(['own'], ({ partId }, isTaken) =>
    isTaken ? recorded.add(partId) : recorded.delete(partId),
  )
  let previousEnd = Promise.resolve()
  const toggles = steps.map(([each, isTaken, isSaved]) => {
    // Changes are sent one after the other.
    const saving = previousEnd.then(() => isSaved)
    previousEnd = saving.then(() => new Promise((resolve) => setTimeout(resolve)))
    return taken.brickToggled(each, isTaken, saving)
  })
  await Promise.all(toggles)
  expect(taken.state.ids.size).toBe(count)
  expect(taken.state.ids).toEqual(recorded)
})
