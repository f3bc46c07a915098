import { expect, test, vi } from 'vitest'
import type { PomPartFragment } from '../../../core/api/types.generated'
import { unknownShape } from '../../../core/models/part-shape'
import { type PilePart, toPileParts } from '../../../core/models/pile-part'
import { failOffline, testServices } from '../../../core/testing'
import { PomScansSummary } from '../../pockets/operations.generated'
import { PomBBoxByScan, PomUpdateScan, QuickPlayScan } from '../operations.generated'
import { partResponse, mockPartUpdates, partServices } from '../parts/testing'
import { ReviewBloc } from './review-bloc'
import { ReviewAnalytics } from './review-analytics'
import { ReviewHintsBloc } from './review-hints-bloc'

const tenBricks = Array.from({ length: 10 }, (_, index) =>
  partResponse(String(index), { color_name: index < 6 ? 'Reds' : 'Blues' }),
)

function openReview(services: ReturnType<typeof testServices>, scanId = 'pocket'): ReviewBloc {
  const report = new ReviewAnalytics(services.analytics, true)
  return new ReviewBloc({ ...services, ...partServices(services) }, report, scanId)
}

async function open(verified_part_count = 0, bricks: readonly PomPartFragment[] = tenBricks) {
  const services = testServices()
  mockPartUpdates(services, bricks)
  services.mockOperation(PomScansSummary, () => ({
    user_scans_summary: [{ scan_id: 'pocket', total_parts: bricks.length, verified_part_count }],
  }))
  services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: bricks }))
  services.mockOperation(PomUpdateScan, () => ({ update_pom_scan: { success: true } }))
  const review = openReview(services)
  await vi.waitFor(() => expect(review.state.status).toBe('success'))
  const saved = () => services.requestsOf(PomUpdateScan).map((change) => change.verifiedPartCount)
  return { services, review, saved, part: (index: number) => review.pile.state.parts[index]! }
}

test.each<[string, before: number, viewed: readonly number[], unknown: number, expected: number]>([
  ['grows with what was looked at', 2, [35, 59], 0, 5],
  ['never falls', 4, [10], 0, 4],
  ['is all that has a name at the end of the list', 0, [100, 20], 3, 7],
  ['is not changed by bricks that lost their names', 6, [], 5, 6],
])('the reviewed count %s', async (_, before, viewed, unknown, expected) => {
  const { review, saved } = await open(before)
  for (const percent of viewed) review.viewedPercentReported(percent)
  if (unknown) await review.partsReplaced(review.pile.state.parts.slice(0, unknown), unknownShape)
  expect(review.verifiedParts).toBe(expected)
  review.close()
  await vi.waitFor(() => expect(saved()).toEqual(expected === before ? [] : [expected]))
})

test('a brick that was put right is reviewed, and counts once', async () => {
  const { review, part } = await open()
  review.viewedPercentReported(30)
  const shape = { ...unknownShape, partNum: '3003' }
  for (const index of [1, 7, 7, 9]) await review.partsReplaced([part(index)], shape)
  expect(review.verifiedParts).toBe(5)
  review.viewedPercentReported(80)
  expect(review.verifiedParts).toBe(9)
})

test('whoever leaves in the middle finds all of it saved, and others hear of it after that', async () => {
  const { services, review, saved, part } = await open()
  const heard: string[] = []
  services.events.on('PilePartsChanged', ({ verifiedParts }) => heard.push(`reviewed ${verifiedParts}`))
  services.events.on('PartsChanged', () => heard.push(`saved ${saved().join()}`))
  review.stepChanged('classification')
  review.viewedPercentReported(50)
  const change = review.partsReplaced([part(0)], unknownShape)
  review.close()
  await change
  await vi.waitFor(() => expect(heard).toContain('saved 5'))
  expect(heard[0]).toBe('reviewed 5')
})

test('how far the user has looked is saved without leaving: the phone may end the app', async () => {
  const { review, saved } = await open()
  review.viewedPercentReported(30)
  review.viewedPercentReported(50)
  await vi.waitFor(() => expect(saved()).toEqual([5]), 3000)
})

test('a colour keeps its place while it is looked at, even when its last brick has got another', async () => {
  const { review } = await open()
  review.stepChanged('colorize')
  expect([review.colours, review.state.selectedColor]).toEqual([['Reds', 'Blues'], 'Reds'])
  for (const part of review.pile.state.parts.slice(0, 6)) review.selectionToggled(part)
  await review.partsColored(review.pickedParts, { name: 'Greens', isTransparent: true })
  expect(review.state.picked).toBeNull()
  expect(review.colours).toEqual(['Reds', 'Blues', 'Greens'])
  review.colorSelected('Blues')
  expect(review.colours).toEqual(['Blues', 'Greens'])
  expect([review.stepBack(), review.stepBack(), review.stepBack()]).toEqual([true, true, false])
})

test('a review that the phone has cut off goes on at its step; one that was left begins anew', async () => {
  const { services, review } = await open()
  review.stepChanged('colorize')
  expect(openReview(services, 'other').state.step).toBe('detection')
  const again = openReview(services)
  await vi.waitFor(() => expect(again.state).toMatchObject({ step: 'colorize', selectedColor: 'Reds' }))
  again.close()
  expect(openReview(services).state.step).toBe('detection')
})

test('the review of a quick-play pile does not begin where that of another pile was cut off', async () => {
  const { services, review } = await open()
  services.mockOperation(QuickPlayScan, () => ({ user_parts_data: { current_scan: { brick_count: 10 } } }))
  const openPile = async (scan_id: string) => {
    services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: [partResponse('0', { scan_id })] }))
    const pile = openReview(services, '')
    await vi.waitFor(() => expect(pile.state.status).toBe('success'))
    return pile
  }
  review.close()
  const before = await openPile('before')
  before.stepChanged('colorize')
  expect((await openPile('now')).state.step).toBe('detection')
  expect((await openPile('before')).state.step).toBe('colorize')
})

test('what is reported of a finished pocket is what the user has just done', async () => {
  const { services, review } = await open()
  review.stepChanged('classification')
  review.viewedPercentReported(100)
  review.analytics.successShown(review)
  expect(services.tracked.at(-1)).toMatchObject([
    'pocket_validation_shown',
    { state: 'success', parts_count: 10, percent_validation: 100 },
  ])
})

test('one doubtful brick after the other is asked for, each once', async () => {
  const { review, part } = await open(
    0,
    tenBricks.map((found, index) => ({ ...found, score: [2, 5, 8].includes(index) ? 0.3 : 0.9 })),
  )
  expect(review.nextDoubtful([part(4)]), 'the server was sure of it').toEqual([])
  const asked: string[] = []
  let bricks: readonly PilePart[] = [part(5)]
  while (bricks[0]) {
    asked.push(bricks[0].partId)
    void review.partsReplaced(bricks, unknownShape)
    bricks = review.nextDoubtful(bricks)
  }
  expect(asked).toEqual(['5', '8', '2'])
})

test('a pocket that was just scanned is there without asking the server for it', () => {
  const services = testServices()
  const scan = { id: 'pocket', scanNumber: 3, verifiedParts: 0, imageUrl: 'photo' }
  const report = new ReviewAnalytics(services.analytics, true)
  const known = { scan, parts: toPileParts(tenBricks) }
  const review = new ReviewBloc({ ...services, ...partServices(services) }, report, 'pocket', known)
  expect(review.state).toMatchObject({ status: 'success', scan, selectedColor: 'Reds' })
  expect(review.pile.state.parts).toHaveLength(10)

  // The first time, each of two steps says what it is for.
  const isOpen = () => [new ReviewHintsBloc(services, review).state.isOpen]
  expect([isOpen(), isOpen()]).toEqual([[true], [false]])
})

test('a pile that can not be loaded is no empty one, and comes when the server is back', async () => {
  const services = testServices()
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: [{ scan_id: 'pocket' }] }))
  services.mockOperation(PomBBoxByScan, failOffline)
  const review = openReview(services)
  await vi.waitFor(() => expect(review.state.status).toBe('error'))
  services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: tenBricks }))
  services.events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(review.pile.state.parts).toHaveLength(10))
  expect(review.state.status).toBe('success')
})
