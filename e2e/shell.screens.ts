import { devices, screens } from './screens'

screens(
  'components',
  async ({ app, page, takeScreenshot, device }) => {
    await app.open('/dev/showcase')
    await takeScreenshot('components')
    const titles = await app.visiblePage.locator('section > h2').allTextContents()
    for (const title of titles) {
      // Opens the section in a very high window, so that all its pictures load. The window then shrinks to
      // the height of the content and the tab bar.
      await page.setViewportSize({ ...device, height: 4000 })
      await app.open(`/dev/showcase?section=${encodeURIComponent(title)}`)
      const content = app.visiblePage.locator('> section')
      await page.waitForLoadState('networkidle')
      const height = await content.evaluate(
        (section) => section.lastElementChild!.getBoundingClientRect().bottom,
      )
      await page.setViewportSize({ ...device, height: Math.max(device.height, Math.ceil(height) + 90) })
      await takeScreenshot(`components/${title.toLowerCase().replaceAll(/[^a-z]+/g, '-')}`)
    }
  },
  [devices.phone, devices.german],
)
