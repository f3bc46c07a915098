import { expect, test } from './app'

test('the scanning tips advance by themselves, by taps on their left and right half, and by keyboard', async ({
  app,
  page,
}) => {
  await app.open('/dev/showcase?section=Guides and pockets')
  const opener = app.button('Quick Play scanning tips')
  await opener.tap()
  const tips = page.getByTestId('tutorialScreen')
  const expectPage = async (number: number, title: string) => {
    await expect(tips.getByRole('progressbar')).toHaveAttribute('aria-valuenow', `${number}`)
    await expect(tips.getByRole('heading', { name: title })).toBeVisible()
  }
  await expectPage(1, 'Spread the bricks out')

  // The video of the first tip ends after 8 seconds. Then the second tip appears by itself.
  await expect(tips.getByRole('heading', { name: 'Set large' })).toBeVisible({ timeout: 15_000 })
  await page.touchscreen.tap(100, 300)
  await expectPage(1, 'Spread the bricks out')
  await page.touchscreen.tap(100, 300)
  await expectPage(1, 'Spread the bricks out')
  await page.touchscreen.tap(300, 300)
  await expectPage(2, 'Set large pieces aside')

  await tips.getByRole('button', { name: 'Next' }).press('Enter')
  await expectPage(3, 'Aim at the center')
  await tips.getByRole('button', { name: 'Back' }).press('Enter')
  await expectPage(2, 'Set large pieces aside')
  await tips.getByRole('button', { name: 'Next' }).press('Enter')
  await tips.getByRole('button', { name: "Let's start!" }).press('Enter')
  await expect(tips).toHaveCount(0)
  await expect(opener).toBeFocused()
})

test('users who prefer reduced motion start the videos themselves', async ({ app, page }) => {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await app.open('/dev/showcase?section=Guides and pockets')
  await app.button('Quick Play scanning tips').tap()
  const video = page.locator('video')
  const play = page.getByRole('button', { name: 'Spread the bricks out' })
  await expect(play).toBeVisible()
  await expect(video).toHaveJSProperty('paused', true)
  await play.tap()
  await expect(video).toHaveJSProperty('paused', false)
  await play.tap()
  await expect(video).toHaveJSProperty('paused', true)
})

test('the number of a pocket takes digits only, and is required', async ({ app, page }) => {
  await app.open('/dev/showcase?section=Guides and pockets')
  await app.button('New pocket').tap()
  const sheet = page.getByRole('dialog', { name: 'New pocket' })
  const number = sheet.getByRole('textbox', { name: 'Give your pocket a number' })
  const next = sheet.getByRole('button', { name: 'Next' })
  await expect(number).toBeFocused()
  await expect(number).toHaveValue('8')
  await page.keyboard.press('Backspace')
  await expect(next).toBeDisabled()
  await expect(sheet.getByText('Pocket number is required')).toBeVisible()
  await page.keyboard.type('-1a2.5')
  await expect(number).toHaveValue('125')
  // Enter, labelled "Next" on a phone's keyboard, moves to the name.
  await page.keyboard.press('Enter')
  await expect(sheet.getByRole('textbox', { name: 'Add a custom label' })).toBeFocused()
  await page.keyboard.type('Tiles')
  await page.keyboard.press('Enter')
  await expect(sheet).toHaveCount(0)
})
