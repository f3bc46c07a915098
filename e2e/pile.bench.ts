import { PomBBoxByScan } from '../src/features/pile/operations.generated'
import { expect, test, tipKeys, type App } from './app'
import { median, printResult, scroll, percentOfFramesWithin, throttleCpu, recordFrames } from './measure'

test.use({ serviceWorkers: 'block' })

test('a pile of 3,000 parts scrolls and filters smoothly, and responds to a tap immediately', async ({
  app,
  page,
}) => {
  test.slow()
  await app.open()
  const scanId = await app.seedPocket('demo')
  await fillPile(app, scanId, 3000)
  await app.setStorageFlags(...tipKeys)
  await app.openPage('/scan', { scanId })
  const tiles = app.visiblePage.getByTestId('recognition_scan_is_loaded')
  await expect(tiles.first()).toBeVisible()
  await page.waitForTimeout(1000)

  const colours = app.visiblePage.getByTestId(/^pmScanEditColorFilterItemName_/)
  const frameTiming = await recordFrames(page, async () => {
    await scroll(page, 6)
    for (const index of [0, 0, 1, 1]) {
      await colours.nth(index).tap()
      await page.waitForTimeout(400)
      await scroll(page, 1)
    }
  })
  const percent = percentOfFramesWithin(frameTiming, 20)
  printResult('Frames under 20 ms while 3,000 parts scroll and are filtered', percent, '%', 'at least 95')

  await throttleCpu(page, 4)
  const tapTimesMs: number[] = []
  for (let index = 0; index < 9; index++) tapTimesMs.push(await measureTapMs(app, index))
  const medianTapMs = median(tapTimesMs)
  printResult('Until a part responds to a tap, at a quarter of the speed', medianTapMs, 'ms', 'at most 50')
  expect(percent).toBeGreaterThanOrEqual(95)
  expect(medianTapMs).toBeLessThanOrEqual(50)
})

/** Returns the time from the tap to the frame that shows the brick as removed. */
async function measureTapMs({ visiblePage }: App, index: number): Promise<number> {
  const tile = visiblePage.getByTestId('recognition_scan_is_loaded').nth(index)
  return tile.evaluate(
    (element: HTMLElement) =>
      new Promise<number>((resolve) => {
        const start = performance.now()
        const before = element.getAttribute('aria-pressed')
        element.click()
        const checkTile = () => {
          if (element.getAttribute('aria-pressed') === before) requestAnimationFrame(checkTile)
          else resolve(performance.now() - start)
        }
        checkTile()
      }),
  )
}

/** Mocks a pocket with `count` bricks, by repeating the bricks that it really has. */
async function fillPile(app: App, scanId: string, count: number): Promise<void> {
  const { scan_bboxes: parts } = await app.request(PomBBoxByScan, { scanId, width: 327 })
  const manyParts = Array.from({ length: count }, (_, index) => {
    const part = parts![index % parts!.length]!
    return { ...part, part_id: `${part.part_id}-${index}` }
  })
  await app.mockOperation(PomBBoxByScan.name, (route) =>
    route.fulfill({ json: { data: { scan_bboxes: manyParts } } }),
  )
  // Requests that change bricks get no response, because the server doesn't know the repeated bricks.
  await app.mockOperation('PomUpdateParts', () => undefined)
}
