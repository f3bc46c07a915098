/*
 * Checks the scanner from a user's view: the tutorial, a scan that ends in ideas, and what happens
 * when a scan is empty, discarded, refused, cut off from the network or not saved. Except in the
 * demo, photos come from the camera set up below or from the file chooser. Failures are injected
 * just before the step they should hit and removed before the retry, so each test also proves that
 * the app recovers. Scans get up to 60 seconds, because their results take much longer than
 * ordinary page changes.
 */
import type { Route } from '@playwright/test'
import { expect, test } from './app'
import { cameraOver, createEmptyTablePhoto } from './camera'

// Reduced motion skips the scanner's slow animation, in which a frame moves over the photo.
test.use({ ...cameraOver('03'), contextOptions: { reducedMotion: 'reduce' } })

test('a new user learns how to scan, photographs a pile and gets ideas for it', async ({ app, page }) => {
  await app.openScanner()
  const tutorial = page.getByRole('dialog')
  await expect(tutorial).toBeVisible()
  // The same button leads through all three steps, and its third tap closes the dialog.
  for (let step = 0; step < 3; step++) await tutorial.getByTestId('scanTutorialNextButton').tap()
  await expect(tutorial).toHaveCount(0)

  await page.getByRole('button', { name: 'Take photo' }).tap()
  const summary = page.getByText(/\d+ puzzles?, \d+ ideas/)
  await expect(summary).toBeVisible({ timeout: 60_000 })
  // The element must hold nothing but the number. With any other word in it, `Number` gives NaN,
  // and the comparison below fails.
  const brickCount = Number(await page.getByTestId('partsCount').locator('p').first().textContent())
  // Recognition may vary a little, so a range is checked instead of one number. Both limits are
  // exclusive: 71 to 89 bricks pass.
  expect(brickCount).toBeGreaterThan(70)
  expect(brickCount).toBeLessThan(90)

  await page.getByRole('button', { name: 'Continue' }).tap()
  await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
  await app.selectTab('Workshop')
  // The workshop must show the very number that the scan reported. `exact` matters because "80
  // bricks" would otherwise also match "180 bricks".
  await expect(app.visiblePage.getByText(`${brickCount} bricks`, { exact: true }).first()).toBeVisible()
})

test.describe('a user who knows how to scan', () => {
  test.beforeEach(({ app }) => app.setStorageFlags('scanFirstLaunchKey'))

  test('takes another photo when no bricks were found in the first one', async ({ app, page }) => {
    await app.openScanner()
    const fileChooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Choose from library' }).tap()
    await (
      await fileChooser
    ).setFiles({ name: 'table.png', mimeType: 'image/png', buffer: await createEmptyTablePhoto() })

    const warning = page.getByRole('dialog', { name: 'Low-quality scan' })
    await expect(warning.getByText('Not enough parts detected')).toBeVisible({ timeout: 60_000 })
    await warning.getByRole('button', { name: 'Retake photo' }).tap()
    // This photo comes from the camera instead of the file, so the scan can now find bricks and
    // offer to continue.
    await page.getByRole('button', { name: 'Take photo' }).tap()
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })
  })

  test('tries the demo pile', async ({ app, page }) => {
    await app.open()
    await app.selectTab('Workshop')
    await app.visiblePage.getByRole('button', { name: 'Try a demo scan' }).tap()
    // The anchors demand an element with only the number of ideas, such as "12 ideas". A summary
    // that also counts puzzles, as in "3 puzzles, 12 ideas", doesn't match.
    await expect(page.getByText(/^\d+ ideas$/)).toBeVisible({ timeout: 60_000 })
    await page.getByRole('button', { name: 'Continue' }).tap()
    await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
  })

  test('is asked before Back discards a scan', async ({ app, page }) => {
    await app.openScanner()
    await page.getByRole('button', { name: 'Take photo' }).tap()
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })

    const dialog = page.getByRole('alertdialog', { name: 'Discard results?' })
    // After two Backs in a row, the question must still be open and answerable.
    await app.pressBack()
    await app.pressBack()
    await dialog.getByRole('button', { name: 'Keep' }).tap()
    await expect(dialog).toHaveCount(0)
    // Keeping the scan must not use up the protection, so Back has to ask again each time.
    for (let time = 0; time < 2; time++) {
      await app.pressBack()
      await dialog.getByRole('button', { name: 'Keep' }).tap()
      await expect(dialog).toHaveCount(0)
    }
    await app.pressBack()
    await dialog.getByRole('button', { name: 'Discard' }).tap()
    await expect(page.getByTestId('scannerScreen')).toHaveCount(0)
    await expect(app.tab('Workshop')).toHaveAttribute('aria-current', 'page')
  })

  test('skips the animation with a tap on the photo', async ({ app, page }) => {
    // Overrides the reduced motion set for the whole file, because without the animation there
    // would be nothing to skip. It has to happen before the scanner opens.
    await page.emulateMedia({ reducedMotion: 'no-preference' })
    await app.openScanner()
    await page.getByRole('button', { name: 'Take photo' }).tap()
    // Taps as soon as the frame starts moving down the photo. The movement would take three
    // more seconds.
    const stages = await page.getByTestId('viewfinder').evaluate(async (photo) => {
      while (photo.dataset.frame !== 'bottom') await new Promise(requestAnimationFrame)
      const before = photo.dataset.stage
      const { left, top, width, height } = photo.getBoundingClientRect()
      // Clicks whatever lies on top at the centre of the photo, as a finger would. An overlay that
      // swallowed taps would make the test fail.
      const tapped = document.elementFromPoint(left + width / 2, top + height / 2) as HTMLElement
      tapped.click()
      // Gives the app one turn of the event loop to update the stage. The wait is so short that
      // the animation can't have reached its end by itself.
      await new Promise((resolve) => setTimeout(resolve))
      return [before, photo.dataset.stage]
    })
    expect(stages).toEqual(['searching', 'found'])
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
  })

  test('keeps a finished scan when the page reloads, even if another pile was scanned since', async ({
    app,
    page,
  }) => {
    await app.openScanner()
    await page.getByRole('button', { name: 'Take photo' }).tap()
    const continueButton = page.getByRole('button', { name: 'Continue' })
    await expect(continueButton).toBeVisible({ timeout: 60_000 })
    const brickCount = await page.getByTestId('partsCount').locator('p').first().textContent()
    // Adds the other pile between the end of the scan and the tap on Continue. The count checked
    // at the end must still be that of the scan.
    await app.seedPile('demo', true)
    await continueButton.tap()
    await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
    await expect(app.visiblePage.getByText(`${brickCount} bricks`, { exact: true }).first()).toBeVisible()
  })

  test('saves a scan at the second try when the first one fails', async ({ app, page }) => {
    await app.openScanner()
    await page.getByRole('button', { name: 'Take photo' }).tap()
    const continueButton = page.getByRole('button', { name: 'Continue' })
    await expect(continueButton).toBeVisible({ timeout: 60_000 })
    // Mocked only after the scan has finished, so that just the saving fails and the result stays
    // on the screen.
    await app.mockOperation('UseScanDraft', (route) => route.abort())
    await continueButton.tap()
    await expect(page.getByText('Not saved yet')).toBeVisible()
    await page.unroute('**/graphql')
    await page.getByRole('button', { name: /Try again/ }).tap()
    await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
  })

  test('reads that many people are scanning, not that the photo or the box is wrong', async ({
    app,
    page,
  }) => {
    await app.setStorageFlags('pomScanEditStepHintAutoShownKey')
    // `fulfill` answers with status 200 unless told otherwise, so the app can recognise the
    // refusal only by the error in the body.
    const refuse = (route: Route) =>
      route.fulfill({ json: { errors: [{ message: 'Full', extensions: { code: 'TOO_BUSY' } }] } })
    await app.openScanner()
    await app.mockOperation('SaveScanDraft', refuse)
    await page.getByRole('button', { name: 'Take photo' }).tap()
    await expect(page.getByText('Many people are scanning right now')).toBeVisible()
    await page.unroute('**/graphql')
    await page.getByRole('button', { name: /Try again/ }).tap()
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })

    // The second half checks the same refusal when a part is added to a pocket, where the message
    // must not blame the user's input.
    await app.open()
    await app.openPage('/scanEdit', { scanId: await app.seedPocket('01') })
    await app.mockOperation('PomAddPart', refuse)
    await page.getByRole('button', { name: 'Add', exact: true }).tap()
    await page.keyboard.press('Enter')
    await expect(page.getByText('Many people are scanning right now')).toBeVisible()
  })

  test('loses the network while scanning, and the scan continues once it is back', async ({ app, page }) => {
    await app.openScanner()
    // The scanner must be ready before the network goes, since anything it still had to load would
    // fail.
    await expect(page.getByRole('button', { name: 'Take photo' })).toBeEnabled()
    await page.context().setOffline(true)
    await page.getByRole('button', { name: 'Take photo' }).tap()
    await expect(page.getByText('Your photo is waiting here')).toBeVisible()
    await expect(page.getByRole('button', { name: 'Retake photo' })).toBeVisible()
    // A retry without a network must not lose the photo.
    await page.getByRole('button', { name: /Try again/ }).tap()
    await expect(page.getByText('Your photo is waiting here')).toBeVisible()

    // Nothing is tapped after this, so the app has to resume the scan by itself.
    await page.context().setOffline(false)
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })
  })
})
