import { GetPuzzlesFeed, SavePuzzleSolution } from '../src/features/puzzles/operations.generated'
import { type App, expect, lessonKeys, test } from './app'
import { cameraOver } from './camera'
import { type FrameTiming, printResult, throttleCpu, recordFrames } from './measure'

test.use(cameraOver('01'))
test.setTimeout(300_000)

test('a deck of puzzles moves smoothly on a slow phone', async ({ app, page }) => {
  await app.setStorageFlags(...lessonKeys)
  await app.open()
  await app.seedPile('04')
  await solveAllButOne(app)
  await app.reload()
  await app.selectTab('Puzzles')

  const card = app.visiblePage.getByTestId('scanAndBuildPuzzleBack')
  const { x, y, width, height } = (await card.boundingBox())!
  await throttleCpu(page, 4)
  const devTools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchCancel', xFraction?: number) =>
    devTools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: xFraction === undefined ? [] : [{ x: x + width * xFraction, y: y + height / 2 }],
    })
  const leanTiming = await recordFrames(page, async () => {
    await touch('touchStart', 0.2)
    for (let step = 0; step < 60; step++) {
      await touch('touchMove', 0.2 + step / 1000)
      await page.waitForTimeout(12)
    }
    await touch('touchCancel')
  })
  expectSmooth('a card leans towards the finger', leanTiming)

  await throttleCpu(page, 1)
  await card.tap()
  await page.getByTestId('pzlBuilderDoneButton').tap()
  await page.getByTestId('pzlSolvingDoneButton').tap()
  await page.getByTestId('craftPhotoScreen').getByRole('button', { name: 'Take photo' }).tap()
  await page.getByTestId('pzlResultSubmitButton').tap()
  await page.getByTestId('pzlResultDoneButton').tap()
  const doneButtonBox = await page.getByTestId('pzlSolvedDoneButton').boundingBox()
  await throttleCpu(page, 4)
  // After this tap, the card turns, all cards gather and fly into the albums, and the next deck arrives.
  const finishTiming = await recordFrames(page, async () => {
    await page.touchscreen.tap(doneButtonBox!.x + 20, doneButtonBox!.y + 20)
    await page.waitForTimeout(4000)
  })
  await expect(app.visiblePage.getByTestId('pzlFeedPuzzleFace')).toHaveCount(0)
  expectSmooth('a deck is completed', finishTiming)
})

function expectSmooth(label: string, { framesPerSecond }: FrameTiming): void {
  printResult(
    `Frames a second while ${label}, at a quarter of the speed`,
    framesPerSecond,
    'frames',
    'at least 50',
  )
  expect(framesPerSecond).toBeGreaterThanOrEqual(50)
}

async function solveAllButOne(app: App): Promise<void> {
  const feedVariables = { dataSource: 'CURRENT', width: 327 } as const
  const { rbr_stavlin_puzzles_feed: feed } = await app.request(GetPuzzlesFeed, feedVariables)
  for (const card of feed!.puzzles!.slice(1))
    await app.request(SavePuzzleSolution, { puzzleId: card!.puzzle!.id, progress: 'SOLVED', width: 327 })
}
