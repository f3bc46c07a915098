import { expect, test } from './app'
import { photoOf } from './camera'

test.use({ contextOptions: { reducedMotion: 'reduce' } })

test('without a camera a photo from the library does as well', async ({ app, page }) => {
  await page.addInitScript(() => localStorage.setItem('scanFirstLaunchKey', 'true'))
  await app.openScanner()
  await expect(page.getByText('No camera found')).toBeVisible()
  const chosen = page.waitForEvent('filechooser')
  await page.getByRole('alert').getByRole('button', { name: 'Choose from library' }).tap()
  await (await chosen).setFiles(photoOf('01'))
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })
})
