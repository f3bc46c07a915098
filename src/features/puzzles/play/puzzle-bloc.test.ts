import { beforeEach, expect, it, vi } from 'vitest'
import { GetJsonConfig } from '../../../core/api/operations.generated'
import type { PuzzleProgressState } from '../../../core/models/puzzle'
import { ApiError } from '../../../core/api/api'
import { failOffline, testServices } from '../../../core/testing'
import { GetUserPartsForIdea } from '../../ideas/idea-page/operations.generated'
import { UserPartsData } from '../../parts-source/operations.generated'
import { GetPuzzle, SavePuzzleSolution } from '../operations.generated'
import { PuzzleLessons } from '../lessons/puzzle-lessons'
import { brickBoxesOf, PuzzleScreenBloc, stepOf } from './puzzle-bloc'

const part = (part_num: string, quantity: number) => ({ part_num, quantity })
const pages = [[part('3001', 1), part('3020', 2), part('3003', 3)], [], [part('3001', 2), part('3021', 1)]]

let services: ReturnType<typeof testServices>
/** The user's progress on the server. */
let solution: { progress: string; used_hints: string | null }
const puzzle = () => ({
  id: 'duck',
  number: 1,
  solution,
  buildable: {
    name: 'Duckling',
    instruction: { pages: { edges: pages.map((parts) => ({ node: { parts } })) } },
  },
})

beforeEach(() => {
  services = testServices()
  solution = { progress: 'not_started', used_hints: null }
  services.mockOperation(GetPuzzle, () => ({ rbr_puzzle: puzzle() }))
  services.mockOperation(GetJsonConfig, () => ({ json_config: null }))
  services.mockOperation(UserPartsData, () => ({ user_parts_data: null }))
  const box = { left: 0.1, top: 0.2, right: 0.3, bottom: 0.4 }
  services.mockOperation(GetUserPartsForIdea, () => ({
    user_buildable_parts: {
      parts: [
        { part_num: '3001', bbox: box },
        // A brick that was removed from the scan.
        { part_num: '3001', bbox: { ...box, left: 0 }, is_available: false },
        { part_num: '3020' },
      ],
    },
  }))
  services.mockOperation(SavePuzzleSolution, ({ progress, clientHints }) => {
    if (progress) solution = { ...solution, progress: progress.toLowerCase() }
    if (clientHints) solution = { ...solution, used_hints: clientHints }
    return { update_puzzle_solution: { puzzle: puzzle() } }
  })
})

async function open() {
  const game = new PuzzleScreenBloc(services, new PuzzleLessons(services), 'duck')
  await vi.waitFor(() => expect(game.state.status).toBe('success'))
  return game
}

it('lists the bricks to find, where they are in the photo, and the build order', async () => {
  const game = await open()
  const data = game.state.data!
  expect(data.parts.map(({ partNumber, quantity }) => [partNumber, quantity])).toEqual([
    ['3001', 3],
    ['3020', 2],
    ['3003', 3],
    ['3021', 1],
  ])
  expect(data.pages.map((bricks) => bricks.map(({ partNumber }) => partNumber).join(' '))).toEqual([
    '3020 3020 3003 3003 3003 3001',
    '3001 3001 3021',
  ])
  expect(brickBoxesOf(data, '3001')).toEqual([{ left: 0.1, top: 0.2, right: 0.3, bottom: 0.4 }])
})

it('continues where the user left, with the opened hints', async () => {
  const game = await open()
  game.stepChanged('solving')
  game.hintUsed('SILHOUETTE')
  for (const tile of [5, 5, 9, 10]) game.tileOpened(tile)
  await vi.waitFor(() => expect(solution.used_hints).toContain('[5,9]'))
  game.close()

  const next = await open()
  expect(stepOf(next.state.data!.item)).toBe('solving')
  expect(next.state.data!.hints).toMatchObject({
    TITLE: { isUsed: true },
    SILHOUETTE: { isUsed: true, timeInterval: 30 },
    BITS: { isUsed: true, bitsOpenedIndexes: [5, 9], bitsOpenedCount: 2 },
  })
})

it('keeps counting down to a hint while the app is closed', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const game = await open()
  const hint = game.state.data!.hints.SILHOUETTE
  expect(game.secondsUntilAvailable(hint)).toBe(30)
  game.close()
  vi.setSystemTime(Date.now() + 12_000)
  expect((await open()).secondsUntilAvailable(hint)).toBe(18)
  vi.setSystemTime(Date.now() + 60_000)
  expect((await open()).secondsUntilAvailable(hint)).toBe(0)
  // The phone's clock was ahead, and is set right again.
  vi.setSystemTime(Date.now() - 86_400_000)
  expect((await open()).secondsUntilAvailable(hint)).toBe(30)
  vi.useRealTimers()
})

it('lets the user continue offline, and saves the progress when the server is back', async () => {
  const savedSteps: PuzzleProgressState[] = []
  services.events.on('PuzzleProgressChanged', ({ puzzle }) => savedSteps.push(puzzle.progress))
  const game = await open()
  services.mockOperation(SavePuzzleSolution, failOffline)
  game.stepChanged('solving')
  expect(stepOf(game.state.data!.item)).toBe('solving')
  await vi.waitFor(() => expect(services.requestsOf(SavePuzzleSolution)).toHaveLength(1))
  await expect(game.photoRemoved()).rejects.toThrow(ApiError)
  expect(savedSteps).toEqual([])

  services.mockOperation(SavePuzzleSolution, ({ progress }) => {
    solution = { ...solution, progress: progress!.toLowerCase() }
    return { update_puzzle_solution: { puzzle: puzzle() } }
  })
  services.events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(savedSteps).toEqual(['solving']))
})

it.each([
  ['is saved after the user has left the puzzle', [], 'solving'],
  ['is not saved for another user', ['UserChanged'], 'not_started'],
] as const)('a step taken offline %s', async (_title, eventsBefore, progress) => {
  const game = await open()
  const { mockOperation, events } = services
  const settle = () => new Promise((resolve) => setTimeout(resolve))
  mockOperation(SavePuzzleSolution, failOffline)
  game.stepChanged('solving')
  game.close()
  await settle()
  mockOperation(SavePuzzleSolution, (changes) => {
    solution = { ...solution, progress: changes.progress!.toLowerCase() }
    return { update_puzzle_solution: { puzzle: puzzle() } }
  })
  for (const name of [...eventsBefore, 'ConnectionRestored'] as const) events.send(name, {})
  await settle()
  expect(solution.progress).toBe(progress)
})

it('saves a step taken offline before the puzzle is loaded again', async () => {
  const game = await open()
  const { mockOperation } = services
  mockOperation(SavePuzzleSolution, failOffline)
  game.stepChanged('solving')
  game.close()
  await new Promise((resolve) => setTimeout(resolve))
  mockOperation(SavePuzzleSolution, ({ progress }) => {
    solution = { ...solution, progress: progress!.toLowerCase() }
    return { update_puzzle_solution: { puzzle: puzzle() } }
  })
  expect(stepOf((await open()).state.data!.item)).toBe('solving')
})

it.each<[string, (game: PuzzleScreenBloc) => void]>([
  ['leaves the app', (game) => game.flushProgress()],
  ['signs out', () => services.events.send('SignOutStarted', { waitUntil: () => {} })],
])(
  'saves the last step when the user %s, even if an earlier one is still being saved',
  async (_name, leave) => {
    const game = await open()
    services.mockOperation(SavePuzzleSolution, () => new Promise<never>(() => {}))
    for (const step of ['solving', 'picking', 'solving'] as const) game.stepChanged(step)
    leave(game)
    leave(game)
    expect(services.requestsOf(SavePuzzleSolution).map(({ progress }) => progress)).toEqual([
      'SOLVING',
      'SOLVING',
    ])
  },
)

it('treats hints that can’t be read as unopened', async () => {
  solution = { progress: 'solving', used_hints: '{"SILHOUETTE":{"hintType":"SILHOUETTE"},"BITS":5}' }
  const { hints } = (await open()).state.data!
  expect([hints.SILHOUETTE.isUsed, hints.BITS.bitsTotalCount]).toEqual([false, 2])
})

it('reports a puzzle that another phone has solved, but not as newly solved', async () => {
  const onSolvedLoaded = vi.fn()
  const onProgressChanged = vi.fn()
  services.events.on('SolvedPuzzleLoaded', ({ puzzle }) => onSolvedLoaded(puzzle.progress))
  services.events.on('PuzzleProgressChanged', onProgressChanged)
  await open()
  expect(onSolvedLoaded).not.toHaveBeenCalled()
  solution = { ...solution, progress: 'solved' }
  await open()
  expect(onSolvedLoaded).toHaveBeenCalledWith('solved')
  expect(onProgressChanged).not.toHaveBeenCalled()
})
