import { screens } from './screens'

screens('first run', async ({ app, page, show }) => {
  await app.openAsNew()
  const next = page.getByRole('button', { name: /^(Next|Weiter)$/ })
  await next.waitFor()
  await page.waitForTimeout(1500)
  await show('first-run/welcome')
  await next.tap()
  await page.getByRole('button', { name: /Animals|Tiere/ }).tap()
  await page.waitForTimeout(1200)
  await show('first-run/genres')
  await next.tap()
  await page.waitForTimeout(1200)
  await show('first-run/hand')
  await page.getByRole('button', { name: /^(Yes|Ja)!/ }).tap()
  await page.waitForTimeout(2000)
  await show('first-run/spread')
})
