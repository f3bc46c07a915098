import { expect, it, vi } from 'vitest'
import { ApiError } from '../../../core/api/api'
import { createTestClient, InMemoryStore } from './testing'

const savedResponse = {
  UpdatePomInstructionProgress: () => ({ update_pom_instruction_progress: { success: true } }),
}
const caughtUpResponse = {
  CatchUpInstructionProgress: () => ({ catch_up_instruction_progress: { success: true } }),
}
const location = { ideaId: 'duck', pageIndex: 1, partKey: '3001' }

it('records each brick once, on the page that it was taken for', async () => {
  const { ideaProgress, store } = createTestClient({})
  await ideaProgress.getOrCreateIdeaProgress('duck', 3)
  await ideaProgress.togglePickedBrick(location, 'a', true)
  await ideaProgress.togglePickedBrick(location, 'b', true)
  await ideaProgress.togglePickedBrick(location, 'a', true)
  await ideaProgress.togglePickedBrick(location, 'c', false)
  await ideaProgress.toggleReplacementBrick(location, 'd', '3002', true)
  await ideaProgress.toggleReplacementBrick(location, 'e', '3003', true)
  const progress = await ideaProgress.toggleReplacementBrick(location, 'd', '3004', true)

  const replaced = [
    { id: 'e', partNum: '3003' },
    { id: 'd', partNum: '3004' },
  ]
  const part = { picked: ['b', 'a'], replaced }
  expect(progress.pages).toEqual([{ parts: {} }, { parts: { 3001: part } }, { parts: {} }])
  expect(store.progress.get('ann')?.ideas.duck).toEqual(progress)
  expect((await ideaProgress.clearPartOnPage(location)).pages[1]).toEqual({ parts: {} })
})

it('moves a brick when it is taken for another page or build', async () => {
  const { ideaProgress, store } = createTestClient({})
  for (const id of ['duck', 'boat']) await ideaProgress.getOrCreateIdeaProgress(id, 3)
  const locations = [location, { ...location, pageIndex: 2 }, { ...location, ideaId: 'boat' }]
  const locationsOfBrick = () =>
    Object.values(store.progress.get('ann')!.ideas).flatMap(({ ideaId, pages }) =>
      pages.flatMap(({ parts }, pageIndex) =>
        parts[3001]?.picked.includes('a') ? { ideaId, pageIndex } : [],
      ),
    )
  for (const { partKey, ...next } of locations) {
    await ideaProgress.togglePickedBrick({ partKey, ...next }, 'a', true)
    expect(locationsOfBrick()).toEqual([next])
  }
  // The brick is now used in the boat. Putting it back from the instructions of the duck works too.
  await ideaProgress.togglePickedBrick(location, 'a', false)
  expect(locationsOfBrick()).toEqual([])
})

it('keeps the progress when the instructions get longer or shorter', async () => {
  const { ideaProgress } = createTestClient({})
  await ideaProgress.getOrCreateIdeaProgress('duck', 3)
  const before = await ideaProgress.togglePickedBrick(location, 'a', true)
  expect(await ideaProgress.getOrCreateIdeaProgress('duck', 2)).toEqual(before)
  const { pages } = await ideaProgress.getOrCreateIdeaProgress('duck', 4)
  expect(pages).toEqual([...before.pages, { parts: {} }])
  const { pages: picked } = await ideaProgress.togglePickedBrick({ ...location, pageIndex: 3 }, 'b', true)
  expect(picked[3]).toEqual({ parts: { 3001: { picked: ['b'], replaced: [] } } })
})

it.each(['full', 'unreadable'] as const)(
  'keeps the progress in memory while the storage is %s',
  async (fault) => {
    const { ideaProgress, store } = createTestClient({})
    await ideaProgress.getOrCreateIdeaProgress('boat', 3)
    store.fault = fault
    await ideaProgress.getOrCreateIdeaProgress('duck', 3)
    await ideaProgress.togglePickedBrick(location, 'a', true)
    await ideaProgress.pageTurned('duck', 2)
    const progress = await ideaProgress.togglePickedBrick(location, 'b', true)
    expect(progress.pages[1]).toEqual({ parts: { 3001: { picked: ['a', 'b'], replaced: [] } } })
    expect(await ideaProgress.lastViewedPage('duck')).toMatchObject({ page: 2 })

    store.fault = null
    await ideaProgress.pageTurned('boat', 1)
    expect(store.progress.get('ann')).toMatchObject({
      ideas: { boat: { ideaId: 'boat' }, duck: progress },
      leftPages: { boat: { page: 1 }, duck: { page: 2 } },
    })
  },
)

it.each([-1, 3])('rejects changes to page %i of three', async (pageIndex) => {
  const { ideaProgress, store } = createTestClient({})
  await expect(ideaProgress.clearPartOnPage(location)).rejects.toThrow('duck')
  const before = await ideaProgress.getOrCreateIdeaProgress('duck', 3)
  await expect(ideaProgress.togglePickedBrick({ ...location, pageIndex }, 'a', true)).rejects.toThrow(
    `Page index ${pageIndex} out of range [0, 3)`,
  )
  expect(store.progress.get('ann')?.ideas.duck).toEqual(before)
})

it('saves the last viewed page after the clock of the phone was set back', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const { ideaProgress } = createTestClient(savedResponse)
  await ideaProgress.sendInstructionProgress('duck', 2)
  vi.setSystemTime(Date.now() - 86_400_000)
  await ideaProgress.pageTurned('duck', 6)
  expect(await ideaProgress.lastViewedPage('duck')).toMatchObject({ page: 6, isSent: false })
  vi.useRealTimers()
})

it('sends the last viewed page when the server is back, and only once', async () => {
  const { ideaProgress, server, events, requestsOf } = createTestClient({
    ...savedResponse,
    ...caughtUpResponse,
  })
  await ideaProgress.pageTurned('duck', 4)
  server.isOffline = true
  expect(await ideaProgress.sendInstructionProgress('duck', 5)).toBe(false)
  expect(await ideaProgress.lastViewedPage('duck')).toMatchObject({ page: 5, isSent: false })

  server.isOffline = false
  events.send('ConnectionRestored', {})
  await expect.poll(async () => (await ideaProgress.lastViewedPage('duck'))?.isSent).toBe(true)
  await ideaProgress.syncLastViewedPages()
  expect(requestsOf('CatchUpInstructionProgress')).toEqual([
    {
      id: 'duck',
      pageNumber: 5,
      leftAt: (await ideaProgress.lastViewedPage('duck'))?.at,
      sentAt: expect.any(String),
    },
  ])
})

it('keeps a page that is turned while the previous one is being sent', async () => {
  const client = createTestClient({
    UpdatePomInstructionProgress: async () => {
      await new Promise((resolve) => setTimeout(resolve, 5))
      await client.ideaProgress.pageTurned('duck', 7)
      return savedResponse.UpdatePomInstructionProgress()
    },
  })
  await client.ideaProgress.sendInstructionProgress('duck', 6)
  expect(await client.ideaProgress.lastViewedPage('duck')).toMatchObject({ page: 7, isSent: false })
})

it('continues on the page that was opened right before the app was closed', async () => {
  const store = new InMemoryStore()
  const { ideaProgress, preferences } = createTestClient({}, store)
  await ideaProgress.pageTurned('duck', 6)
  // The browser aborts a write that is pending when the app is closed.
  vi.spyOn(store, 'updateProgress').mockReturnValueOnce(new Promise(() => {}))
  void ideaProgress.pageTurned('duck', 7)

  const restarted = createTestClient(caughtUpResponse, store, preferences)
  await restarted.ideaProgress.syncLastViewedPages()
  expect(await restarted.ideaProgress.lastViewedPage('duck')).toMatchObject({ page: 7, isSent: true })
  expect(restarted.requestsOf('CatchUpInstructionProgress')).toMatchObject([{ id: 'duck', pageNumber: 7 }])
})

it('skips deleted ideas when sending last viewed pages, and sends each only once', async () => {
  const { ideaProgress, requestsOf } = createTestClient({
    CatchUpInstructionProgress: ({ id }) => {
      if (id === 'gone') throw new ApiError('This idea does not exist', 'refused', 'NOT_FOUND')
      return caughtUpResponse.CatchUpInstructionProgress()
    },
  })
  await ideaProgress.pageTurned('gone', 1)
  await ideaProgress.pageTurned('duck', 2)
  await ideaProgress.syncLastViewedPages()
  await ideaProgress.syncLastViewedPages()
  expect(await ideaProgress.lastViewedPage('duck')).toMatchObject({ isSent: true })
  expect(requestsOf('CatchUpInstructionProgress')).toHaveLength(2)
})
