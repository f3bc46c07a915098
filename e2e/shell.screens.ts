import { looks, screens } from './screens'

screens(
  'components',
  async ({ app, page, show, look }) => {
    await app.open('/dev/showcase')
    const titles = await app.shownPage.locator('section > h2').allTextContents()
    for (const title of titles) {
      await page.setViewportSize(look)
      await app.open(`/dev/showcase?section=${encodeURIComponent(title)}`)
      // All of it at once, however long it is.
      const height = await app.shownPage.evaluate((shown) =>
        Math.max(...[shown, ...shown.querySelectorAll('*')].map((element) => element.scrollHeight)),
      )
      await page.setViewportSize({ ...look, height: Math.max(look.height, height) })
      await show(`components/${title.toLowerCase().replaceAll(/[^a-z]+/g, '-')}`)
    }
  },
  [looks.phone, looks.german],
)
