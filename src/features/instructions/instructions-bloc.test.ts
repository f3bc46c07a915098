import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { IdeaSummary } from '../../core/models/idea'
import { type InstructionsArguments, InstructionsBloc } from './instructions-bloc'
import { partsOfIdea, partsOfPage, pieceBoxesOfPage } from './page-parts'
import { createTestClient, type InMemoryStore } from './progress/testing'

const network = { effectiveType: '4g' }
const loadPicture = vi.fn(async (_address: string) => new Response('picture'))
beforeAll(() => {
  vi.stubGlobal('Image', Object)
  vi.stubGlobal('navigator', { connection: network })
  vi.stubGlobal('fetch', loadPicture)
})
afterAll(() => vi.unstubAllGlobals())

const idea = { id: 'duck', parts: [] as unknown, partCount: 9 } as IdeaSummary
const part = (part_num: string, quantity: number) => ({ part_num, quantity, color_name: 'Reds' })
const inBlueToo = { other_colors: [{ color_name: 'Blues' }] }
const pages = [[part('3001', 5), part('3002', 1)], [part('3003', 1)], [{ ...part('3001', 2), ...inBlueToo }]]
const piece = (part_num: string, left: number) => ({
  part_id: `${part_num}/${left}`,
  part_num,
  color_name: left === 0.2 ? 'Reds' : 'Blues',
  is_available: left !== 0.3,
  bbox: { left, top: 0, right: 1, bottom: 1 },
})

function open(args: Partial<InstructionsArguments> = {}, store?: InMemoryStore, answers = {}) {
  const pieces = [0.1, 0.2, 0.3].map((left) => piece('3001', left))
  const world = { currentPage: 1, givePieces: async () => pieces }
  const phone = createTestClient(
    {
      GetPocketInstructionPage: () => ({
        pom_buildable_instruction: {
          current_page: world.currentPage,
          pages: {
            edges: pages.map((parts, at) => ({ node: { parts, media: { main_image: { url: `/${at}` } } } })),
          },
        },
      }),
      GetUserPartsForIdea: async () => ({ user_buildable_parts: { parts: await world.givePieces() } }),
      UserPartsData: () => ({
        user_parts_data: { current_scan: { media: { main_image: { url: '/scan' } } } },
      }),
      UpdatePomInstructionProgress: ({ pageNumber }) => {
        world.currentPage = pageNumber as number
        return { update_pom_instruction_progress: { success: true } }
      },
      CatchUpInstructionProgress: ({ pageNumber }) => {
        world.currentPage = pageNumber as number
        return { catch_up_instruction_progress: { success: true } }
      },
      ...answers,
    },
    store,
  )
  const report = {
    shown: vi.fn(),
    pageTurned: vi.fn(),
    closeTapped: vi.fn(),
    partsPickerShown: vi.fn(),
    photoTapped: vi.fn(),
    photoShared: vi.fn(),
    photoProperties: vi.fn(),
    pocketsShown: vi.fn(),
  }
  const start = () => {
    const made = new InstructionsBloc(phone, report, {
      ideaId: 'duck',
      source: 'idea',
      partsSource: 'single',
      idea,
      ...args,
    })
    made.instructionsStarted()
    return made
  }
  return { ...phone, world, report, start }
}

const settled = (instructions: InstructionsBloc) =>
  vi.waitFor(() => {
    const { status, partsStatus } = instructions.state
    if (status === 'loading' || partsStatus === 'loading') throw new Error('Still loading')
  })

it('opens at the page where the user left, with what the page takes', async () => {
  const { start } = open()
  const instructions = start()
  await settled(instructions)
  expect(instructions.state).toMatchObject({ status: 'success', currentPageIndex: 1 })

  instructions.instructionPageSelected(0)
  const { found, missing } = partsOfPage(instructions.state)
  // Also a piece that was taken out of the pile still lies on the table.
  expect(found).toMatchObject([{ partNumber: '3001', quantity: 3 }])
  expect(missing).toMatchObject([
    { partNumber: '3001', quantity: 2 },
    { partNumber: '3002', quantity: 1 },
  ])
  const { boxes, sameColour } = pieceBoxesOfPage(instructions.state)
  expect(boxes.map(({ left }) => left)).toEqual([0.1, 0.2, 0.3])
  // Any colour will do, but the page shows a red one.
  expect(sameColour.map(({ left }) => left)).toEqual([0.2])
  instructions.instructionPageSelected(2)
  expect(pieceBoxesOfPage(instructions.state).sameColour).toHaveLength(3)
})

it('calls nothing missing where the bricks come from nowhere, as from the page of a set', async () => {
  const { start } = open({ partsSource: undefined, userParts: [] })
  const instructions = start()
  await settled(instructions)
  expect(partsOfPage(instructions.state)).toMatchObject({ found: [{ partNumber: '3003' }], missing: [] })
  expect(partsOfIdea(instructions.state).missing).toEqual([])
})

it('never leaves the pages that there are', async () => {
  const { start, report } = open()
  const instructions = start()
  instructions.instructionPageSelected(2)
  await settled(instructions)
  for (const page of [3, -1, 1]) instructions.instructionPageSelected(page)
  expect(instructions.state.currentPageIndex).toBe(1)
  expect(report.pageTurned).not.toHaveBeenCalled()
})

it('shows where a part lies, and leads back to the page', async () => {
  const { start } = open()
  const instructions = start()
  await settled(instructions)
  instructions.instructionPartSelected('3001')
  expect(instructions.state).toMatchObject({ viewMode: 'singleScanMap', selectedPartNumber: '3001' })
  instructions.instructionPageSelected(2)
  expect(instructions.state.selectedPartNumber).toBe('3001')
  instructions.instructionPartSelected('3001')
  expect(instructions.state).toMatchObject({ viewMode: 'instructionList', selectedPartNumber: '' })

  // On a page for which there is nothing to look for, the photo would hide the build.
  instructions.instructionsViewModeSet('singleScanMap')
  instructions.instructionPageSelected(1)
  expect(instructions.state.viewMode).toBe('instructionList')
})

it('credits a brick to the page for which it was taken, also when that is taken back on another', async () => {
  const parts: unknown = [{ partNumber: '3003', quantity: 1 }]
  const { start, world } = open({ partsSource: 'multiscan', idea: { ...idea, parts } as IdeaSummary })
  // The server tells of no more bricks that were taken out of their pocket.
  world.givePieces = async () => []
  const instructions = start()
  await settled(instructions)
  const brick = { partId: 'a', partNum: '3003' }
  await instructions.instructionPartToggled('3003', brick, true)
  expect(partsOfIdea(instructions.state)).toMatchObject({ found: [{ partNumber: '3003' }], missing: [] })
  instructions.instructionPageSelected(2)
  await instructions.instructionPartToggled('3003', brick, false, 1)
  expect(partsOfIdea(instructions.state).found).toEqual([])
  expect(instructions.state.progress?.pages[2]).toEqual({ parts: {} })
})

it('forgets what was taken once it lies in its pocket again, and builds from there anew', async () => {
  const { start, store, events, ideaProgress } = open({ partsSource: 'multiscan' }, undefined, {
    TakenParts: () => ({ taken_parts: ['a'] }),
  })
  const first = start()
  await settled(first)
  await first.instructionPartToggled('3003', { partId: 'a', partNum: '3003' }, true)
  await first.instructionPartToggled('3003', { partId: 'b', partNum: '3003' }, true)
  await first.instructionPartToggled('3001', { partId: 'c', partNum: '3002' }, true)
  first.close()
  const { progress } = first.state
  expect(await ideaProgress.findReturnedPieces(progress!), 'the server may not know yet').toEqual(new Set())
  events.send('PartsChanged', {})
  const again = start()
  await vi.waitFor(() =>
    expect(again.state.progress?.pages[1]).toEqual({ parts: { 3003: { picked: ['a'], replaced: [] } } }),
  )
  expect(store.progress.get('ann')?.ideas.duck).toEqual(again.state.progress)
})

it('tells the server and all lists where the user left, but not before that is known', async () => {
  const { start, events, askedFor, world } = open()
  const left = vi.fn()
  events.on('InstructionPageChanged', left)
  start().close()
  const instructions = start()
  await settled(instructions)
  instructions.instructionPageSelected(2)
  instructions.close()
  await vi.waitFor(() => expect(left).toHaveBeenCalledWith({ ideaId: 'duck', page: 2 }))
  expect(left).toHaveBeenCalledOnce()
  expect(askedFor('UpdatePomInstructionProgress')).toEqual([{ id: 'duck', pageNumber: 2 }])
  expect(world.currentPage).toBe(2)
})

it('goes on without the server, and comes back to the page when the phone was off meanwhile', async () => {
  const first = open()
  const instructions = first.start()
  await settled(instructions)
  first.server.isAway = true
  instructions.instructionPageSelected(2)

  // The app was ended without a word. First the server is still away, then it is back.
  const second = open({ idea: undefined }, first.store)
  second.server.isAway = true
  const reopened = second.start()
  await settled(reopened)
  expect(reopened.state).toMatchObject({ status: 'success', currentPageIndex: 2, idea: { id: 'duck' } })
  expect(partsOfPage(reopened.state).found).toMatchObject([{ partNumber: '3001', quantity: 2 }])

  const third = open({}, first.store)
  const online = third.start()
  await settled(online)
  expect(online.state.currentPageIndex).toBe(2)
  expect(third.world.currentPage).toBe(2)
})

it('keeps the pictures of all pages on the phone, but loads none ahead of its time over a slow network', async () => {
  loadPicture.mockClear()
  const instructions = open().start()
  await settled(instructions)
  await vi.waitFor(() =>
    expect(loadPicture.mock.calls.map(([address]) => address).toSorted()).toEqual([
      '/0',
      '/1',
      '/2',
      '/scan',
    ]),
  )
  loadPicture.mockClear()
  network.effectiveType = '3g'
  const onTheWay = open().start()
  await settled(onTheWay)
  expect(loadPicture).not.toHaveBeenCalled()

  // At home again.
  network.effectiveType = '4g'
  loadPicture.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  onTheWay.instructionPageSelected(2)
  await vi.waitFor(() => expect(loadPicture).toHaveBeenCalledOnce())
  onTheWay.instructionPageSelected(0)
  await vi.waitFor(() => expect(loadPicture).toHaveBeenCalledTimes(5))
})

it('says that it failed, and tries again by itself once the server is back', async () => {
  const { start, server, events } = open()
  server.isAway = true
  const instructions = start()
  await settled(instructions)
  expect(instructions.state).toMatchObject({ status: 'error', partsStatus: 'error' })
  // What nobody knows is not missing.
  expect(partsOfPage(instructions.state).missing).toEqual([])

  server.isAway = false
  events.send('ConnectionRestored', {})
  await vi.waitFor(() =>
    expect(instructions.state).toMatchObject({ status: 'success', partsStatus: 'success' }),
  )
})

it('drops what it hears late of the pile before', async () => {
  const { start, events, world } = open()
  const instructions = start()
  await settled(instructions)
  const late: (() => void)[] = []
  const old = [piece('3003', 0.5)]
  world.givePieces = () => new Promise((resolve) => late.push(() => resolve(old)))
  events.send('PartsChanged', {})
  world.givePieces = async () => [piece('3003', 0.6)]
  events.send('PartsChanged', {})
  await settled(instructions)
  late[0]!()
  await new Promise((resolve) => setTimeout(resolve))
  expect(pieceBoxesOfPage(instructions.state).boxes).toMatchObject([{ left: 0.6 }])
})

it('keeps nothing of the user before but the page that is open', async () => {
  const { start, events, auth, world, store } = open()
  const instructions = start()
  await settled(instructions)
  await instructions.instructionPartToggled('3003', { partId: 'a', partNum: '3003' }, true)
  world.givePieces = async () => [piece('3003', 0.5)]
  auth.state.userId = 'bob'
  events.send('UserChanged', {})
  expect(instructions.state).toMatchObject({ userParts: null, progress: null, scanPhoto: null })
  await settled(instructions)
  await vi.waitFor(() => expect(instructions.state.progress?.pages[1]).toEqual({ parts: {} }))
  expect(instructions.state).toMatchObject({ currentPageIndex: 1, userParts: [{ partNum: '3003' }] })
  expect(store.progress.get('ann')?.ideas.duck?.pages[1]).not.toEqual({ parts: {} })
})
