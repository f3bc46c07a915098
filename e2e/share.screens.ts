import { screens } from './screens'

const toasty = '/ideas/fb682e79-4f54-5eb6-9393-20a3a760995f'

screens('sharing a link', async ({ app, page, show }) => {
  const share = async () => {
    await app.open(toasty)
    await app.shownPage.locator('header').getByRole('button').nth(1).tap()
    await page.getByRole('dialog').waitFor()
  }
  await page.addInitScript('navigator.canShare = () => true')
  await share()
  await show('share/phone')

  await page.addInitScript('navigator.canShare = undefined')
  await share()
  await show('share/without-dialog')
})
