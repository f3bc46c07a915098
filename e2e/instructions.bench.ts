import { expect, test } from './app'
import { printResult, percentOfFramesWithin, recordFrames } from './measure'

/** An idea whose instructions have 30 pages. */
const bakery = '/ideas/94a0cd2f-31fa-54f9-bfe2-a6d273a5a3c4'

test('instruction pages turn smoothly', async ({ app, page }) => {
  test.setTimeout(180_000)
  await app.open(bakery)
  await app.button('Start building').tap()
  await expect(app.heading('Page 1/30')).toBeVisible()
  const devTools = await page.context().newCDPSession(page)
  const swipe = (xDistance: number) =>
    devTools.send('Input.synthesizeScrollGesture', {
      x: 195 - xDistance / 2,
      y: 350,
      xDistance,
      speed: 1200,
      gestureSourceType: 'touch',
      preventFling: false,
    })

  const frameTiming = await recordFrames(page, async () => {
    for (let turn = 0; turn < 100; turn++) {
      const isBack = turn % 56 >= 28
      await swipe(isBack ? 220 : -220)
    }
  })
  // 28 pages forward, 28 back, 28 forward, 16 back.
  await expect(app.heading('Page 13/30')).toBeVisible()
  const percent = percentOfFramesWithin(frameTiming, 20)
  printResult('Frames under 20 ms while 100 instruction pages turn', percent, '%', 'at least 95')
  expect(percent).toBeGreaterThanOrEqual(95)
})
