import { expect, it, vi } from 'vitest'
import { ApiError } from '../../../core/api/api'
import { createTestClient, InMemoryStore } from './testing'

const taken = { UpdatePomInstructionProgress: () => ({ update_pom_instruction_progress: { success: true } }) }
const caughtUp = { CatchUpInstructionProgress: () => ({ catch_up_instruction_progress: { success: true } }) }
const place = { ideaId: 'duck', pageIndex: 1, partKey: '3001' }

it('notes the pieces taken for a part, each once and on its own page', async () => {
  const { ideaProgress, store } = createTestClient({})
  await ideaProgress.getOrCreateIdeaProgress('duck', 3)
  await ideaProgress.togglePickedPart(place, 'a', true)
  await ideaProgress.togglePickedPart(place, 'b', true)
  await ideaProgress.togglePickedPart(place, 'a', true)
  await ideaProgress.togglePickedPart(place, 'c', false)
  await ideaProgress.toggleReplacedPart(place, 'd', '3002', true)
  await ideaProgress.toggleReplacedPart(place, 'e', '3003', true)
  const progress = await ideaProgress.toggleReplacedPart(place, 'd', '3004', true)

  const part = { picked: ['b'], replaced: [{ id: 'e', partNum: '3003' }] }
  expect(progress.pages).toEqual([{ parts: {} }, { parts: { 3001: part } }, { parts: {} }])
  expect(store.progress.get('ann')?.ideas.duck).toEqual(progress)
  expect((await ideaProgress.clearPartOnPage(place)).pages[1]).toEqual({ parts: {} })
})

it('has each piece in one place: taken for another part or build, it is there no more', async () => {
  const { ideaProgress, store } = createTestClient({})
  for (const id of ['duck', 'boat']) await ideaProgress.getOrCreateIdeaProgress(id, 3)
  const places = [place, { ...place, pageIndex: 2 }, { ...place, ideaId: 'boat' }]
  const holders = () =>
    Object.values(store.progress.get('ann')!.ideas).flatMap(({ ideaId, pages }) =>
      pages.flatMap(({ parts }, pageIndex) =>
        parts[3001]?.picked.includes('a') ? { ideaId, pageIndex } : [],
      ),
    )
  for (const { partKey, ...next } of places) {
    await ideaProgress.togglePickedPart({ partKey, ...next }, 'a', true)
    expect(holders()).toEqual([next])
  }
  // Put back on the page of another build.
  await ideaProgress.togglePickedPart(place, 'a', false)
  expect(holders()).toEqual([])
})

it('goes on in a longer or shorter edition of the instructions with what was picked before', async () => {
  const { ideaProgress } = createTestClient({})
  await ideaProgress.getOrCreateIdeaProgress('duck', 3)
  const before = await ideaProgress.togglePickedPart(place, 'a', true)
  expect(await ideaProgress.getOrCreateIdeaProgress('duck', 2)).toEqual(before)
  const { pages } = await ideaProgress.getOrCreateIdeaProgress('duck', 4)
  expect(pages).toEqual([...before.pages, { parts: {} }])
  const { pages: picked } = await ideaProgress.togglePickedPart({ ...place, pageIndex: 3 }, 'b', true)
  expect(picked[3]).toEqual({ parts: { 3001: { picked: ['b'], replaced: [] } } })
})

it.each([-1, 3])('changes nothing for page %i of three', async (pageIndex) => {
  const { ideaProgress, store } = createTestClient({})
  await expect(ideaProgress.clearPartOnPage(place)).rejects.toThrow('duck')
  const before = await ideaProgress.getOrCreateIdeaProgress('duck', 3)
  await expect(ideaProgress.togglePickedPart({ ...place, pageIndex }, 'a', true)).rejects.toThrow(
    `Page index ${pageIndex} out of range [0, 3)`,
  )
  expect(store.progress.get('ann')?.ideas.duck).toEqual(before)
})

it('tells the server later what it could not learn at once, and only once', async () => {
  const { ideaProgress, server, events, askedFor } = createTestClient({ ...taken, ...caughtUp })
  await ideaProgress.pageTurned('duck', 4)
  server.isAway = true
  expect(await ideaProgress.sendInstructionProgress('duck', 5)).toBe(false)
  expect(await ideaProgress.lastViewedPage('duck')).toMatchObject({ page: 5, isSent: false })

  server.isAway = false
  events.send('ConnectionRestored', {})
  await expect.poll(async () => (await ideaProgress.lastViewedPage('duck'))?.isSent).toBe(true)
  await ideaProgress.syncLastViewedPages()
  expect(askedFor('CatchUpInstructionProgress')).toEqual([
    { id: 'duck', pageNumber: 5, leftAt: (await ideaProgress.lastViewedPage('duck'))?.at },
  ])
})

it('keeps a page that is turned while the one before is on its way', async () => {
  const phone = createTestClient({
    UpdatePomInstructionProgress: async () => {
      await new Promise((resolve) => setTimeout(resolve, 5))
      await phone.ideaProgress.pageTurned('duck', 7)
      return taken.UpdatePomInstructionProgress()
    },
  })
  await phone.ideaProgress.sendInstructionProgress('duck', 6)
  expect(await phone.ideaProgress.lastViewedPage('duck')).toMatchObject({ page: 7, isSent: false })
})

it('goes on at the page that was turned to right before the app was closed', async () => {
  const store = new InMemoryStore()
  const { ideaProgress, preferences } = createTestClient({}, store)
  await ideaProgress.pageTurned('duck', 6)
  // The browser breaks off what is not written yet.
  vi.spyOn(store, 'updateProgress').mockReturnValueOnce(new Promise(() => {}))
  void ideaProgress.pageTurned('duck', 7)

  const again = createTestClient(caughtUp, store, preferences)
  await again.ideaProgress.syncLastViewedPages()
  expect(await again.ideaProgress.lastViewedPage('duck')).toMatchObject({ page: 7, isSent: true })
  expect(again.askedFor('CatchUpInstructionProgress')).toMatchObject([{ id: 'duck', pageNumber: 7 }])
})

it('lets no idea that is gone keep the others back, and tells of it once', async () => {
  const { ideaProgress, askedFor } = createTestClient({
    CatchUpInstructionProgress: ({ id }) => {
      if (id === 'gone') throw new ApiError('This idea does not exist', 'refused', 'NOT_FOUND')
      return caughtUp.CatchUpInstructionProgress()
    },
  })
  await ideaProgress.pageTurned('gone', 1)
  await ideaProgress.pageTurned('duck', 2)
  await ideaProgress.syncLastViewedPages()
  await ideaProgress.syncLastViewedPages()
  expect(await ideaProgress.lastViewedPage('duck')).toMatchObject({ isSent: true })
  expect(askedFor('CatchUpInstructionProgress')).toHaveLength(2)
})
