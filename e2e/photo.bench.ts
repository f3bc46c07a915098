import { expect, test } from './app'
import { cameraOver } from './camera'
import { printResult } from './measure'

test.use(cameraOver('03'))

test('the picture for sharing is ready within a second', async ({ app, page }) => {
  await app.open()
  await page.addInitScript(() => {
    Object.assign(navigator, {
      canShare: () => true,
      share: async () => performance.mark('shared'),
    })
  })
  await app.mockOperation('SaveUserCraft', async (route) => {
    const craft = { id: 'post', created_at: new Date().toISOString(), buildable: { id: 'toast-robot' } }
    await route.fulfill({ json: { data: { save_pom_user_craft: { craft } } } })
  })
  await app.openPage('/takeCraftPhotoScreen', {
    ideaId: 'toast-robot',
    ideaName: 'Toasty',
    ideaImageUrl: '/pictures/ideas/toast-robot.webp',
  })
  const shutter = page.getByRole('button', { name: 'Take photo' })
  await expect(shutter).toBeEnabled({ timeout: 20_000 })
  await shutter.tap()
  await page.getByRole('button', { name: 'Post' }).tap()
  await page.getByRole('button', { name: 'Share' }).tap()
  const target = page.getByRole('button', { name: 'Instagram Stories' })
  await expect(target).toBeEnabled()
  const milliseconds = await target.evaluate(async (button: HTMLButtonElement) => {
    const start = performance.now()
    button.click()
    while (!performance.getEntriesByName('shared').length)
      await new Promise((resolve) => setTimeout(resolve, 5))
    return performance.getEntriesByName('shared')[0]!.startTime - start
  })
  printResult(
    'From the tap until the phone’s share dialog has the picture',
    milliseconds,
    'ms',
    'at most 1000',
  )
  expect(milliseconds).toBeLessThanOrEqual(1000)
})
