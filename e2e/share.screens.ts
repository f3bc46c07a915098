/*
 * Captures what sharing looks like when the photo can't be loaded, and the sheet for a link with
 * and without the browser's own share function.
 */
import { screens } from './screens'

const toasty = '/ideas/fb682e79-4f54-5eb6-9393-20a3a760995f'

screens('sharing a photo that fails to load', async ({ app, page, translate, takeScreenshot }) => {
  await app.open()
  const { id } = await app.seedPost()
  await app.mockOperation('GetPostPhoto', (route) => route.fulfill({ status: 500 }))
  await app.openPage('/photoDetailedScreen', { id })
  await app.visiblePage.getByRole('button', { name: translate('Share') }).tap()
  await page.getByRole('alert').waitFor()
  await takeScreenshot('share/without-photo')
})

screens('sharing a link', async ({ app, page, takeScreenshot }) => {
  const openShareSheet = async () => {
    // Loads the page anew each time, which the init scripts below need to take effect.
    await app.open(toasty)
    await app.visiblePage.locator('header').getByRole('button').nth(1).tap()
    await page.getByRole('dialog').waitFor()
  }
  await page.addInitScript('navigator.canShare = () => true')
  await openShareSheet()
  await takeScreenshot('share/phone')

  // Without the function, the page looks like one in a browser that can't share files.
  await page.addInitScript('navigator.canShare = undefined')
  await openShareSheet()
  await takeScreenshot('share/without-dialog')
})
