import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { IdeaSummary } from '../../core/models/idea'
import { type InstructionsArguments, InstructionsBloc } from './instructions-bloc'
import { partsOfIdea, partsOfPage, brickBoxesOfPage } from './page-parts'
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
const alsoInBlue = { other_colors: [{ color_name: 'Blues' }] }
const pages = [[part('3001', 5), part('3002', 1)], [part('3003', 1)], [{ ...part('3001', 2), ...alsoInBlue }]]
const brick = (part_num: string, left: number) => ({
  part_id: `${part_num}/${left}`,
  part_num,
  color_name: left === 0.2 ? 'Reds' : 'Blues',
  is_available: left !== 0.3,
  bbox: { left, top: 0, right: 1, bottom: 1 },
})

function open(args: Partial<InstructionsArguments> = {}, store?: InMemoryStore, responses = {}) {
  const bricks = [0.1, 0.2, 0.3].map((left) => brick('3001', left))
  const serverData = { currentPage: 1, fetchBricks: async () => bricks }
  const client = createTestClient(
    {
      GetPocketInstructionPage: () => ({
        pom_buildable_instruction: {
          current_page: serverData.currentPage,
          pages: {
            edges: pages.map((parts, index) => ({
              node: { parts, media: { main_image: { url: `/${index}` } } },
            })),
          },
        },
      }),
      GetUserPartsForIdea: async () => ({ user_buildable_parts: { parts: await serverData.fetchBricks() } }),
      UserPartsData: () => ({
        user_parts_data: { current_scan: { media: { main_image: { url: '/scan' } } } },
      }),
      UpdatePomInstructionProgress: ({ pageNumber }) => {
        serverData.currentPage = pageNumber as number
        return { update_pom_instruction_progress: { success: true } }
      },
      CatchUpInstructionProgress: ({ pageNumber }) => {
        serverData.currentPage = pageNumber as number
        return { catch_up_instruction_progress: { success: true } }
      },
      ...responses,
    },
    store,
  )
  const analytics = {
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
    const instructions = new InstructionsBloc(client, analytics, {
      ideaId: 'duck',
      source: 'idea',
      partsSource: 'single',
      idea,
      ...args,
    })
    instructions.instructionsStarted()
    return instructions
  }
  return { ...client, serverData, analytics, start }
}

const waitUntilLoaded = (instructions: InstructionsBloc) =>
  vi.waitFor(() => {
    const { status, partsStatus } = instructions.state
    if (status === 'loading' || partsStatus === 'loading') throw new Error('Still loading')
  })

it('opens on the last viewed page, with the parts that it needs', async () => {
  const { start } = open()
  const instructions = start()
  await waitUntilLoaded(instructions)
  expect(instructions.state).toMatchObject({ status: 'success', currentPageIndex: 1 })

  instructions.instructionPageSelected(0)
  const { found, missing } = partsOfPage(instructions.state)
  // The user still has the bricks that they have removed from the scan, so these count as found.
  expect(found).toMatchObject([{ partNumber: '3001', quantity: 3 }])
  expect(missing).toMatchObject([
    { partNumber: '3001', quantity: 2 },
    { partNumber: '3002', quantity: 1 },
  ])
  const { boxes, sameColour } = brickBoxesOfPage(instructions.state)
  expect(boxes.map(({ left }) => left)).toEqual([0.1, 0.2, 0.3])
  // Bricks of any colour fit, but the page shows a red one.
  expect(sameColour.map(({ left }) => left)).toEqual([0.2])
  instructions.instructionPageSelected(2)
  expect(brickBoxesOfPage(instructions.state).sameColour).toHaveLength(3)
})

it('marks no part as missing without a parts source, such as from the page of a set', async () => {
  const { start } = open({ partsSource: undefined, userParts: [] })
  const instructions = start()
  await waitUntilLoaded(instructions)
  expect(partsOfPage(instructions.state)).toMatchObject({ found: [{ partNumber: '3003' }], missing: [] })
  expect(partsOfIdea(instructions.state).missing).toEqual([])
})

it('ignores pages that do not exist', async () => {
  const { start, analytics } = open()
  const instructions = start()
  instructions.instructionPageSelected(2)
  await waitUntilLoaded(instructions)
  for (const page of [3, -1, 1]) instructions.instructionPageSelected(page)
  expect(instructions.state.currentPageIndex).toBe(1)
  expect(analytics.pageTurned).not.toHaveBeenCalled()
})

it('shows where a part is in the photo, and returns to the page', async () => {
  const { start } = open()
  const instructions = start()
  await waitUntilLoaded(instructions)
  instructions.instructionPartSelected('3001')
  expect(instructions.state).toMatchObject({ viewMode: 'singleScanMap', selectedPartNumber: '3001' })
  instructions.instructionPageSelected(2)
  expect(instructions.state.selectedPartNumber).toBe('3001')
  instructions.instructionPartSelected('3001')
  expect(instructions.state).toMatchObject({ viewMode: 'instructionList', selectedPartNumber: '' })

  // The user has none of the next page's parts. The photo has nothing to show, so the page itself appears.
  instructions.instructionsViewModeSet('singleScanMap')
  instructions.instructionPageSelected(1)
  expect(instructions.state.viewMode).toBe('instructionList')
})

it('records a brick on the page it was taken for, and removes it there even from another page', async () => {
  const parts: unknown = [{ partNumber: '3003', quantity: 1 }]
  const { start, serverData } = open({ partsSource: 'multiscan', idea: { ...idea, parts } as IdeaSummary })
  // The server may leave out bricks that were taken out of their pocket.
  serverData.fetchBricks = async () => []
  const instructions = start()
  await waitUntilLoaded(instructions)
  const brick = { partId: 'a', partNum: '3003' }
  await instructions.instructionBrickToggled('3003', brick, true)
  expect(partsOfIdea(instructions.state)).toMatchObject({ found: [{ partNumber: '3003' }], missing: [] })
  instructions.instructionPageSelected(2)
  await instructions.instructionBrickToggled('3003', brick, false, 1)
  expect(partsOfIdea(instructions.state).found).toEqual([])
  expect(instructions.state.progress?.pages[2]).toEqual({ parts: {} })
})

it('removes bricks from the progress once they are back in their pocket', async () => {
  const { start, store, events, ideaProgress } = open({ partsSource: 'multiscan' }, undefined, {
    TakenParts: () => ({ taken_parts: ['a'] }),
  })
  const first = start()
  await waitUntilLoaded(first)
  await first.instructionBrickToggled('3003', { partId: 'a', partNum: '3003' }, true)
  await first.instructionBrickToggled('3003', { partId: 'b', partNum: '3003' }, true)
  await first.instructionBrickToggled('3001', { partId: 'c', partNum: '3002' }, true)
  first.close()
  const { progress } = first.state
  expect(await ideaProgress.findReturnedBricks(progress!), 'the server may not know yet').toEqual(new Set())
  events.send('PartsChanged', {})
  const reopened = start()
  await vi.waitFor(() =>
    expect(reopened.state.progress?.pages[1]).toEqual({ parts: { 3003: { picked: ['a'], replaced: [] } } }),
  )
  expect(store.progress.get('ann')?.ideas.duck).toEqual(reopened.state.progress)
})

it('removes returned bricks once the server is back, and when another phone has put them back', async () => {
  const takenParts = vi.fn(async () => ['b'])
  const { start, server, events } = open({ partsSource: 'multiscan' }, undefined, {
    TakenParts: async () => ({ taken_parts: await takenParts() }),
  })
  const first = start()
  await waitUntilLoaded(first)
  const take = (instructions: InstructionsBloc, partId: string) =>
    instructions.instructionBrickToggled('3003', { partId, partNum: '3003' }, true)
  for (const id of ['a', 'b', 'c']) await take(first, id)
  first.close()
  events.send('PartsChanged', {})

  server.isOffline = true
  const instructions = start()
  const taken = () => instructions.state.progress?.pages[1]?.parts['3003']?.picked
  await vi.waitFor(() => expect(taken()).toEqual(['a', 'b', 'c']))
  await waitUntilLoaded(instructions)
  server.isOffline = false
  // The user takes one of the bricks again before the server has responded.
  takenParts.mockImplementationOnce(async () => {
    await take(instructions, 'a')
    return ['b']
  })
  events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(taken()).toEqual(['b', 'a']))

  takenParts.mockResolvedValue([])
  events.send('PartsChanged', { isFromOtherDevice: true })
  await vi.waitFor(() => expect(taken()).toEqual(['a']))
})

it('reports the last viewed page to the server and all lists, but not before the pages have loaded', async () => {
  const { start, events, requestsOf, serverData } = open()
  const onPageChanged = vi.fn()
  events.on('InstructionPageChanged', onPageChanged)
  start().close()
  const instructions = start()
  await waitUntilLoaded(instructions)
  await instructions.instructionProgressSyncRequested()
  instructions.instructionPageSelected(2)
  await vi.waitFor(() => expect(serverData.currentPage).toBe(2), 3000)
  // The user continues on another phone. Closing the instructions here must not lead back to this page.
  serverData.currentPage = 0
  instructions.close()
  await vi.waitFor(() => expect(onPageChanged).toHaveBeenCalledWith({ ideaId: 'duck' }))
  expect(onPageChanged).toHaveBeenCalledOnce()
  expect(requestsOf('UpdatePomInstructionProgress')).toEqual([
    { id: 'duck', pageNumber: 1 },
    { id: 'duck', pageNumber: 2 },
  ])
})

it('lets the lists reload only after the server has saved the page', async () => {
  let respond = () => {}
  const { start, events, requestsOf } = open({}, undefined, {
    UpdatePomInstructionProgress: () => new Promise<object>((resolve) => (respond = () => resolve({}))),
  })
  const onPageChanged = vi.fn()
  events.on('InstructionPageChanged', onPageChanged)
  const instructions = start()
  await waitUntilLoaded(instructions)
  void instructions.instructionProgressSyncRequested()
  instructions.close()
  await new Promise((resolve) => setTimeout(resolve, 10))
  expect(onPageChanged).not.toHaveBeenCalled()
  respond()
  await vi.waitFor(() => expect(onPageChanged).toHaveBeenCalledOnce())
  expect(requestsOf('UpdatePomInstructionProgress')).toHaveLength(1)
})

it('continues offline, and opens the last viewed page after a restart', async () => {
  const first = open()
  const instructions = first.start()
  await waitUntilLoaded(instructions)
  first.server.isOffline = true
  instructions.instructionPageSelected(2)

  // The app is closed before it has sent the page. `second` is the app restarted offline, `third` restarted
  // online.
  const second = open({ idea: undefined }, first.store)
  second.server.isOffline = true
  const reopened = second.start()
  await waitUntilLoaded(reopened)
  expect(reopened.state).toMatchObject({ status: 'success', currentPageIndex: 2, idea: { id: 'duck' } })
  expect(partsOfPage(reopened.state).found).toMatchObject([{ partNumber: '3001', quantity: 2 }])

  const third = open({}, first.store)
  const online = third.start()
  await waitUntilLoaded(online)
  expect(online.state.currentPageIndex).toBe(2)
  expect(third.serverData.currentPage).toBe(2)
})

it('caches the pictures of all pages, but preloads none on a slow network', async () => {
  loadPicture.mockClear()
  const instructions = open().start()
  await waitUntilLoaded(instructions)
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
  const reopened = open().start()
  await waitUntilLoaded(reopened)
  expect(loadPicture).not.toHaveBeenCalled()

  // On a fast network, pictures are cached again. After a network error, caching continues when the page is
  // turned.
  network.effectiveType = '4g'
  loadPicture.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  reopened.instructionPageSelected(2)
  await vi.waitFor(() => expect(loadPicture).toHaveBeenCalledOnce())
  reopened.instructionPageSelected(0)
  await vi.waitFor(() => expect(loadPicture).toHaveBeenCalledTimes(5))
})

it('shows an error, and retries when the server is back', async () => {
  const { start, server, events } = open()
  server.isOffline = true
  const instructions = start()
  await waitUntilLoaded(instructions)
  expect(instructions.state).toMatchObject({ status: 'error', partsStatus: 'error' })
  // Unknown bricks don't count as missing.
  expect(partsOfPage(instructions.state).missing).toEqual([])

  server.isOffline = false
  events.send('ConnectionRestored', {})
  await vi.waitFor(() =>
    expect(instructions.state).toMatchObject({ status: 'success', partsStatus: 'success' }),
  )
})

it('ignores a late response for the previous parts', async () => {
  const { start, events, serverData } = open()
  const instructions = start()
  await waitUntilLoaded(instructions)
  const pendingResponses: (() => void)[] = []
  const oldBricks = [brick('3003', 0.5)]
  serverData.fetchBricks = () => new Promise((resolve) => pendingResponses.push(() => resolve(oldBricks)))
  events.send('PartsChanged', {})
  serverData.fetchBricks = async () => [brick('3003', 0.6)]
  events.send('PartsChanged', {})
  await waitUntilLoaded(instructions)
  pendingResponses[0]!()
  await new Promise((resolve) => setTimeout(resolve))
  expect(brickBoxesOfPage(instructions.state).boxes).toMatchObject([{ left: 0.6 }])
})

it('keeps only the open page when the user changes', async () => {
  const { start, events, auth, serverData, store, requestsOf } = open()
  const instructions = start()
  await waitUntilLoaded(instructions)
  await instructions.instructionBrickToggled('3003', { partId: 'a', partNum: '3003' }, true)
  await instructions.instructionProgressSyncRequested()
  serverData.fetchBricks = async () => [brick('3003', 0.5)]
  auth.state.userId = 'bob'
  events.send('UserChanged', {})
  expect(instructions.state).toMatchObject({ userParts: null, progress: null, scanPhoto: null })
  await waitUntilLoaded(instructions)
  await vi.waitFor(() => expect(instructions.state.progress?.pages[1]).toEqual({ parts: {} }))
  expect(instructions.state).toMatchObject({ currentPageIndex: 1, userParts: [{ partNum: '3003' }] })
  expect(store.progress.get('ann')?.ideas.duck?.pages[1]).not.toEqual({ parts: {} })
  await instructions.instructionProgressSyncRequested()
  expect(requestsOf('UpdatePomInstructionProgress')).toHaveLength(2)
})
