import { expect } from './app'
import { screens } from './screens'

screens('scanning tips, and the sheets of a pocket', async ({ app, page, takeScreenshot }) => {
  const openRow = async (index: number) => {
    await app.open('/dev/showcase?section=Guides and pockets')
    await app.visiblePage.locator('section > div').getByRole('button').nth(index).tap()
  }
  const next = page.getByTestId('scanTutorialNextButton')

  await openRow(0)
  await takeScreenshot('how-to/light')
  for (const name of ['dark', 'dark-2', 'dark-3']) {
    if (name === 'dark') await openRow(1)
    else await next.tap()
    await page.waitForTimeout(2500)
    await takeScreenshot(`how-to/${name}`)
  }

  await openRow(2)
  for (const rule of [1, 2, 3, 4, 5, 6]) {
    await takeScreenshot(`how-to/pockets-${rule}`)
    await next.tap()
  }
  // Waits until the tips have closed. Closing them goes back in the browser's history, and would also close a
  // page that has opened in the meantime.
  await expect(next).toHaveCount(0)

  await openRow(3)
  await takeScreenshot('pockets/new')
  await page.keyboard.press('Backspace')
  await takeScreenshot('pockets/new-without-number')
  await openRow(4)
  await page.getByRole('dialog').getByRole('textbox').last().tap()
  await takeScreenshot('pockets/edit')

  // When the videos can't be loaded, pictures replace them.
  await page.route(/\.(webm|mp4)$/, (route) => route.abort())
  await openRow(1)
  await page.waitForTimeout(1000)
  await takeScreenshot('how-to/no-video')
})
