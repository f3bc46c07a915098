import { expect, test } from './app'
import { cameraOver } from './camera'

test.use({ ...cameraOver('02'), contextOptions: { reducedMotion: 'reduce' } })

test('a new user gets to their bricks in three steps, and continues where they closed the app', async ({
  app,
  page,
}) => {
  await app.openAsNewUser('/feed')
  // The app must not appear before the first run, not even for a moment.
  expect(await page.getByTestId('firstRun').isVisible()).toBe(true)
  const next = page.getByRole('button', { name: 'Next' })
  await next.tap()
  await page.getByRole('button', { name: 'Animals' }).tap()
  await next.tap()
  for (const step of ['3/3', '2/3']) {
    await expect(page.getByText(step)).toBeVisible()
    await app.pressBack()
  }
  await expect(page.getByText('2/3')).toHaveCount(0)
  for (const step of ['2/3', '3/3']) {
    await next.tap()
    await expect(page.getByText(step)).toBeVisible()
  }
  await app.reload()
  await expect(page.getByText('3/3')).toBeVisible()
  await page.getByRole('button', { name: 'Back' }).tap()
  await expect(page.getByText('2/3')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Animals' })).toHaveAttribute('aria-pressed', 'true')
  await next.tap()
  await page.getByRole('button', { name: 'Yes! Let’s scan' }).tap()
  // The link with which the app was opened takes effect after the first run.
  await expect(page.getByTestId('firstRun')).toHaveCount(0)
  await expect(app.tab('Feed')).toHaveAttribute('aria-current', 'page')
  await expect(page).toHaveURL('/')
  await app.reload()
  await expect(page.getByTestId('firstRun')).toHaveCount(0)
})

test('a new user without bricks at hand is led to the demo pile', async ({ app, page }) => {
  await app.openAsNewUser()
  await page.getByRole('button', { name: 'Next' }).tap()
  await page.getByRole('button', { name: 'Everything!' }).tap()
  await page.getByRole('button', { name: 'Nope! (Try demo)' }).tap()
  await page
    .getByRole('button', { name: /Try a demo scan/ })
    .last()
    .tap()
  await expect(page.getByTestId('scannerScreen')).toBeVisible()
})

test('a new user who follows a link to pockets is told about them before any tips', async ({ app, page }) => {
  await app.openAsNewUser('/export/unknown')
  await page.getByRole('button', { name: 'Next' }).tap()
  await page.getByRole('button', { name: 'Everything!' }).tap()
  await page.getByRole('button', { name: 'Yes! Let’s scan' }).tap()
  await expect(page.getByRole('alertdialog')).toContainText('There are no scans')
  await expect(page.getByRole('dialog', { name: 'Spread the bricks out' })).toHaveCount(0)
})

test('an iPhone explains how the app on its home screen gets the user’s data and notifications', async ({
  app,
  page,
}) => {
  await page.addInitScript(() => {
    Object.defineProperty(navigator, 'standalone', { value: true })
    Reflect.deleteProperty(window, 'Notification')
  })
  await app.openAsNewUser()
  await expect(page.getByText('Signed in before?')).toBeVisible()
  await app.openPage('/accountScreenScreen', {})
  await app.visiblePage.getByRole('button', { name: 'Notifications' }).tap()
  await expect(page.getByText('“Add to Home Screen”')).toBeVisible()
})
