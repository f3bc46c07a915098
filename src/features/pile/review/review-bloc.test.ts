import { expect, test, vi } from 'vitest'
import type { PomPartFragment } from '../../../core/api/types.generated'
import { unknownShape } from '../../../core/models/part-shape'
import { type Brick, toBricks } from '../../../core/models/brick'
import { failOffline, testServices } from '../../../core/testing'
import { PomScansSummary } from '../../pockets/operations.generated'
import { PomBBoxByScan, PomUpdateScan, QuickPlayScan } from '../operations.generated'
import { brickResponse, mockBrickUpdates, brickServices } from '../bricks/testing'
import { ReviewBloc } from './review-bloc'
import { ReviewAnalytics } from './review-analytics'
import { ReviewHintsBloc } from './review-hints-bloc'

const tenBricks = Array.from({ length: 10 }, (_, index) =>
  brickResponse(String(index), { color_name: index < 6 ? 'Reds' : 'Blues' }),
)

function createReviewBloc(services: ReturnType<typeof testServices>, scanId = 'pocket'): ReviewBloc {
  const analytics = new ReviewAnalytics(services.analytics, true)
  return new ReviewBloc({ ...services, ...brickServices(services) }, analytics, scanId)
}

async function createReview(verified_part_count = 0, bricks: readonly PomPartFragment[] = tenBricks) {
  const services = testServices()
  mockBrickUpdates(services, bricks)
  services.mockOperation(PomScansSummary, () => ({
    user_scans_summary: [{ scan_id: 'pocket', total_parts: bricks.length, verified_part_count }],
  }))
  services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: bricks }))
  services.mockOperation(PomUpdateScan, () => ({ update_pom_scan: { success: true } }))
  const review = createReviewBloc(services)
  await vi.waitFor(() => expect(review.state.status).toBe('success'))
  const saved = () => services.requestsOf(PomUpdateScan).map((change) => change.verifiedPartCount)
  return { services, review, saved, brickOf: (index: number) => review.pile.state.bricks[index]! }
}

test.each<[string, before: number, viewed: readonly number[], unknown: number, expected: number]>([
  ['grows while the user scrolls through the list', 2, [35, 59], 0, 5],
  ['never falls', 4, [10], 0, 4],
  ['includes all recognised bricks at the end of the list', 0, [100, 20], 3, 7],
  ['stays the same when bricks are marked as unknown', 6, [], 5, 6],
])('the reviewed count %s', async (_, before, viewed, unknown, expected) => {
  const { review, saved } = await createReview(before)
  for (const percent of viewed) review.viewedPercentReported(percent)
  if (unknown) await review.bricksReplaced(review.pile.state.bricks.slice(0, unknown), unknownShape)
  expect(review.verifiedParts).toBe(expected)
  review.close()
  await vi.waitFor(() => expect(saved()).toEqual(expected === before ? [] : [expected]))
})

test('a corrected brick counts as reviewed, but only once', async () => {
  const { review, brickOf } = await createReview()
  review.viewedPercentReported(30)
  const shape = { ...unknownShape, partNum: '3003' }
  for (const index of [1, 7, 7, 9]) await review.bricksReplaced([brickOf(index)], shape)
  expect(review.verifiedParts).toBe(5)
  review.viewedPercentReported(80)
  expect(review.verifiedParts).toBe(9)
})

test('leaving in the middle saves everything, then notifies other pages', async () => {
  const { services, review, saved, brickOf } = await createReview()
  const eventLog: string[] = []
  services.events.on('ReviewClosed', ({ verifiedParts, totalParts }) =>
    eventLog.push(`reviewed ${verifiedParts} of ${totalParts}`),
  )
  services.events.on('PartsChanged', () => eventLog.push(`saved ${saved().at(-1)}`))
  review.stepChanged('classification')
  await review.bricksReplaced([brickOf(1)], { ...unknownShape, partNum: '3003' })
  review.viewedPercentReported(50)
  const change = review.bricksReplaced([brickOf(0)], unknownShape)
  review.close()
  await change
  await vi.waitFor(() => expect(eventLog).toContain('saved 5'))
  expect([...new Set(eventLog)]).toEqual(['reviewed 5 of 10', 'saved 5'])
})

test('progress is saved while the user scrolls, because the phone may close the app', async () => {
  const { review, saved } = await createReview()
  review.viewedPercentReported(30)
  review.viewedPercentReported(50)
  await vi.waitFor(() => expect(saved()).toEqual([5]), 3000)
})

test('the selected colour stays in the list when its last brick has changed colour', async () => {
  const { review } = await createReview()
  review.stepChanged('colorize')
  expect([review.colours, review.state.selectedColor]).toEqual([['Reds', 'Blues'], 'Reds'])
  for (const brick of review.pile.state.bricks.slice(0, 6)) review.selectionToggled(brick)
  await review.bricksColored(review.pickedBricks, { name: 'Greens', isTransparent: true })
  expect(review.state.picked).toBeNull()
  expect(review.colours).toEqual(['Reds', 'Blues', 'Greens'])
  review.colorSelected('Blues')
  expect(review.colours).toEqual(['Blues', 'Greens'])
  expect([review.stepBack(), review.stepBack(), review.stepBack()]).toEqual([true, true, false])
})

test('a review resumes at its step after the app was closed, but starts over if the user has left it', async () => {
  const { services, review } = await createReview()
  review.stepChanged('colorize')
  expect(createReviewBloc(services, 'other').state.step).toBe('detection')
  const restarted = createReviewBloc(services)
  await vi.waitFor(() => expect(restarted.state).toMatchObject({ step: 'colorize', selectedColor: 'Reds' }))
  restarted.close()
  expect(createReviewBloc(services).state.step).toBe('detection')
})

test('the review of a quick-play pile does not resume at the step of another pile', async () => {
  const { services, review } = await createReview()
  services.mockOperation(QuickPlayScan, () => ({ user_parts_data: { current_scan: { brick_count: 10 } } }))
  const openPile = async (scan_id: string) => {
    services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: [brickResponse('0', { scan_id })] }))
    const pile = createReviewBloc(services, '')
    await vi.waitFor(() => expect(pile.state.status).toBe('success'))
    return pile
  }
  review.close()
  const before = await openPile('before')
  before.stepChanged('colorize')
  expect((await openPile('now')).state.step).toBe('detection')
  expect((await openPile('before')).state.step).toBe('colorize')
})

test('analytics of a finished pocket include the latest progress', async () => {
  const { services, review } = await createReview()
  review.stepChanged('classification')
  review.viewedPercentReported(100)
  review.analytics.successShown(review)
  expect(services.tracked.at(-1)).toMatchObject([
    'pocket_validation_shown',
    { state: 'success', parts_count: 10, percent_validation: 100 },
  ])
})

test('offers one doubtful brick after the other, each once', async () => {
  const { review, brickOf } = await createReview(
    0,
    tenBricks.map((found, index) => ({ ...found, score: [2, 5, 8].includes(index) ? 0.3 : 0.9 })),
  )
  expect(review.nextDoubtful([brickOf(4)]), 'the named brick was not doubtful').toEqual([])
  const offered: string[] = []
  let bricks: readonly Brick[] = [brickOf(5)]
  while (bricks[0]) {
    offered.push(bricks[0].partId)
    void review.bricksReplaced(bricks, unknownShape)
    bricks = review.nextDoubtful(bricks)
  }
  expect(offered).toEqual(['5', '8', '2'])
})

test('a pocket that was just scanned opens without a request', () => {
  const services = testServices()
  const scan = { id: 'pocket', scanNumber: 3, verifiedParts: 0, imageUrl: 'photo' }
  const analytics = new ReviewAnalytics(services.analytics, true)
  const loadedPile = { scan, parts: toBricks(tenBricks) }
  const review = new ReviewBloc({ ...services, ...brickServices(services) }, analytics, 'pocket', loadedPile)
  expect(review.state).toMatchObject({ status: 'success', scan, selectedColor: 'Reds' })
  expect(review.pile.state.bricks).toHaveLength(10)

  // A hint opens automatically only the first time.
  const isOpen = () => [new ReviewHintsBloc(services, review).state.isOpen]
  expect([isOpen(), isOpen()]).toEqual([[true], [false]])
})

test('a pile that cannot be loaded shows an error, and loads when the server is back', async () => {
  const services = testServices()
  services.mockOperation(PomScansSummary, () => ({ user_scans_summary: [{ scan_id: 'pocket' }] }))
  services.mockOperation(PomBBoxByScan, failOffline)
  const review = createReviewBloc(services)
  await vi.waitFor(() => expect(review.state.status).toBe('error'))
  services.mockOperation(PomBBoxByScan, () => ({ scan_bboxes: tenBricks }))
  services.events.send('ConnectionRestored', {})
  await vi.waitFor(() => expect(review.pile.state.bricks).toHaveLength(10))
  expect(review.state.status).toBe('success')
})
