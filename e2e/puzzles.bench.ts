import { GetPuzzlesFeed, SavePuzzleSolution } from '../src/features/puzzles/operations.generated'
import { type App, expect, test } from './app'
import { cameraOver } from './camera'
import { type FrameTiming, printResult, throttleCpu, recordFrames } from './measure'

test.use(cameraOver('01'))
test.setTimeout(300_000)

test('a deck moves evenly on a slow phone', async ({ app, page }) => {
  await page.addInitScript(() => {
    for (const lesson of ['first', 'second', 'fourth', 'seventh'])
      localStorage.setItem(`${lesson}ScreenShownKey`, 'true')
  })
  await app.open()
  await app.seedPile('04')
  await solveAllButOne(app)
  await app.reload()
  await app.selectTab('Puzzles')

  const card = app.visiblePage.getByTestId('scanAndBuildPuzzleBack')
  const { x, y, width, height } = (await card.boundingBox())!
  await throttleCpu(page, 4)
  const browser = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchCancel', at?: number) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: at === undefined ? [] : [{ x: x + width * at, y: y + height / 2 }],
    })
  const leaning = await recordFrames(page, async () => {
    await touch('touchStart', 0.2)
    for (let step = 0; step < 60; step++) {
      await touch('touchMove', 0.2 + step / 1000)
      await page.waitForTimeout(12)
    }
    await touch('touchCancel')
  })
  judge('a card leans towards the finger', leaning)

  await throttleCpu(page, 1)
  await card.tap()
  await page.getByTestId('pzlBuilderDoneButton').tap()
  await page.getByTestId('pzlSolvingDoneButton').tap()
  await page.getByTestId('craftPhotoScreen').getByRole('button', { name: 'Take photo' }).tap()
  await page.getByTestId('pzlResultSubmitButton').tap()
  await page.getByTestId('pzlResultDoneButton').tap()
  const done = await page.getByTestId('pzlSolvedDoneButton').boundingBox()
  await throttleCpu(page, 4)
  // The card turns, all gather, and fly into the albums; the next deck comes.
  const finish = await recordFrames(page, async () => {
    await page.touchscreen.tap(done!.x + 20, done!.y + 20)
    await page.waitForTimeout(4000)
  })
  await expect(app.visiblePage.getByTestId('pzlFeedPuzzleFace')).toHaveCount(0)
  judge('a deck is finished', finish)
})

function judge(what: string, { framesPerSecond }: FrameTiming): void {
  printResult(
    `Frames a second while ${what}, at a quarter of the speed`,
    framesPerSecond,
    'frames',
    'at least 50',
  )
  expect(framesPerSecond).toBeGreaterThanOrEqual(50)
}

async function solveAllButOne(app: App): Promise<void> {
  const question = { dataSource: 'CURRENT', width: 327 } as const
  const { rbr_stavlin_puzzles_feed: feed } = await app.request(GetPuzzlesFeed, question)
  for (const card of feed!.puzzles!.slice(1))
    await app.request(SavePuzzleSolution, { puzzleId: card!.puzzle!.id, progress: 'SOLVED', width: 327 })
}
