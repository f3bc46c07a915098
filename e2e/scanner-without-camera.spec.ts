import { expect, test } from './app'
import { photoPath } from './camera'

test.use({ contextOptions: { reducedMotion: 'reduce' } })

test('without a camera, a photo from the library can be scanned', async ({ app, page }) => {
  await app.setStorageFlags('scanFirstLaunchKey')
  await app.openScanner()
  await expect(page.getByText('No camera found')).toBeVisible()
  const fileChooser = page.waitForEvent('filechooser')
  await page.getByRole('alert').getByRole('button', { name: 'Choose from library' }).tap()
  await (await fileChooser).setFiles(photoPath('01'))
  await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })
})
