import { looks, screens } from './screens'

screens(
  'components',
  async ({ app, page, show, look }) => {
    await app.open('/dev/showcase')
    await show('components')
    const titles = await app.shownPage.locator('section > h2').allTextContents()
    for (const title of titles) {
      // High enough that all of it loads; then just as high as it is, with room for the tab bar.
      await page.setViewportSize({ ...look, height: 4000 })
      await app.open(`/dev/showcase?section=${encodeURIComponent(title)}`)
      const content = app.shownPage.locator('> section')
      await page.waitForLoadState('networkidle')
      const height = await content.evaluate(
        (section) => section.lastElementChild!.getBoundingClientRect().bottom,
      )
      await page.setViewportSize({ ...look, height: Math.max(look.height, Math.ceil(height) + 90) })
      await show(`components/${title.toLowerCase().replaceAll(/[^a-z]+/g, '-')}`)
    }
  },
  [looks.phone, looks.german],
)
