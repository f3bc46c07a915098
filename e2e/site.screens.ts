import { screens } from './screens'

screens('site', async ({ app, page, show }) => {
  // Who has opened the app may hand in an idea.
  await app.open()
  for (const name of ['about', 'submit', 'submit?sent', 'survey', 'survey?sent', 'offer/none']) {
    await page.goto(`/${name}`)
    await show(`site/${name.replaceAll(/\W/g, '-')}`, true)
  }
  await page.goto('/classes')
  await show('site/classes')
})
