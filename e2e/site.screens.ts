import { screens } from './screens'

screens('site', async ({ app, page, takeScreenshot }) => {
  // Only users who have opened the app before can submit an idea.
  await app.open()
  for (const name of ['about', 'submit', 'submit?sent', 'survey', 'survey?sent', 'offer/none']) {
    await page.goto(`/${name}`)
    await takeScreenshot(`site/${name.replaceAll(/\W/g, '-')}`, true)
  }
  await page.goto('/classes')
  await takeScreenshot('site/classes')
})
