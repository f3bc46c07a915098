import type { Route } from '@playwright/test'
import { expect, test } from './app'
import { cameraOver, emptyTable } from './camera'

// The frame's way over the photo is left out; all else takes its time.
test.use({ ...cameraOver('03'), contextOptions: { reducedMotion: 'reduce' } })

test('somebody new learns how to scan, photographs a pile and gets ideas for it', async ({ app, page }) => {
  await app.openScanner()
  const howTo = page.getByRole('dialog')
  await expect(howTo).toBeVisible()
  for (let step = 0; step < 3; step++) await howTo.getByTestId('scanTutorialNextButton').tap()
  await expect(howTo).toHaveCount(0)

  await page.getByRole('button', { name: 'Take photo' }).tap()
  const summary = page.getByText(/\d+ puzzles?, \d+ ideas/)
  await expect(summary).toBeVisible({ timeout: 60_000 })
  const found = Number(await page.getByTestId('partsCount').locator('p').first().textContent())
  expect(found).toBeGreaterThan(70)
  expect(found).toBeLessThan(90)

  await page.getByRole('button', { name: 'Continue' }).tap()
  await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
  await app.selectTab('Workshop')
  await expect(app.visiblePage.getByText(`${found} bricks`, { exact: true }).first()).toBeVisible()
})

test.describe('who knows how to scan', () => {
  test.beforeEach(({ page }) => page.addInitScript(() => localStorage.setItem('scanFirstLaunchKey', 'true')))

  test('takes another photo when the first one is no good', async ({ app, page }) => {
    await app.openScanner()
    const chosen = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Choose from library' }).tap()
    await (await chosen).setFiles({ name: 'table.png', mimeType: 'image/png', buffer: await emptyTable() })

    const warning = page.getByRole('dialog', { name: 'Low-quality scan' })
    await expect(warning.getByText('Not enough parts detected')).toBeVisible({ timeout: 60_000 })
    await warning.getByRole('button', { name: 'Retake photo' }).tap()
    await page.getByRole('button', { name: 'Take photo' }).tap()
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })
  })

  test('tries it with the demo pile', async ({ app, page }) => {
    await app.open()
    await app.selectTab('Workshop')
    await app.visiblePage.getByRole('button', { name: 'Try a demo scan' }).tap()
    await expect(page.getByText(/^\d+ ideas$/)).toBeVisible({ timeout: 60_000 })
    await page.getByRole('button', { name: 'Continue' }).tap()
    await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
  })

  test('is asked before Back throws a scan away', async ({ app, page }) => {
    await app.openScanner()
    await page.getByRole('button', { name: 'Take photo' }).tap()
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })

    const question = page.getByRole('alertdialog', { name: 'Discard results?' })
    await app.pressBack()
    await app.pressBack()
    await question.getByRole('button', { name: 'Keep' }).tap()
    await expect(question).toHaveCount(0)
    for (let time = 0; time < 2; time++) {
      await app.pressBack()
      await question.getByRole('button', { name: 'Keep' }).tap()
      await expect(question).toHaveCount(0)
    }
    await app.pressBack()
    await question.getByRole('button', { name: 'Discard' }).tap()
    await expect(page.getByTestId('scannerScreen')).toHaveCount(0)
    await expect(app.tab('Workshop')).toHaveAttribute('aria-current', 'page')
  })

  test('has all parts at once with a tap on the photo', async ({ app, page }) => {
    await page.emulateMedia({ reducedMotion: 'no-preference' })
    await app.openScanner()
    await page.getByRole('button', { name: 'Take photo' }).tap()
    // From here the frame takes three more seconds to pass over the photo.
    const stages = await page.getByTestId('viewfinder').evaluate(async (photo) => {
      while (photo.dataset.frame !== 'bottom') await new Promise(requestAnimationFrame)
      const before = photo.dataset.stage
      const { left, top, width, height } = photo.getBoundingClientRect()
      const tapped = document.elementFromPoint(left + width / 2, top + height / 2) as HTMLElement
      tapped.click()
      await new Promise((resolve) => setTimeout(resolve))
      return [before, photo.dataset.stage]
    })
    expect(stages).toEqual(['searching', 'found'])
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible()
  })

  test('finds a finished scan again when the phone has dropped the page, whatever was scanned since', async ({
    app,
    page,
  }) => {
    await app.openScanner()
    await page.getByRole('button', { name: 'Take photo' }).tap()
    const goOn = page.getByRole('button', { name: 'Continue' })
    await expect(goOn).toBeVisible({ timeout: 60_000 })
    const found = await page.getByTestId('partsCount').locator('p').first().textContent()
    await app.seedPile('demo', true)
    await goOn.tap()
    await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
    await expect(app.visiblePage.getByText(`${found} bricks`, { exact: true }).first()).toBeVisible()
  })

  test('keeps a scan at the second try when the first one fails', async ({ app, page }) => {
    await app.openScanner()
    await page.getByRole('button', { name: 'Take photo' }).tap()
    const goOn = page.getByRole('button', { name: 'Continue' })
    await expect(goOn).toBeVisible({ timeout: 60_000 })
    const refuse = (route: Route) =>
      route.request().postDataJSON().operationName === 'UseScanDraft' ? route.abort() : route.fallback()
    await page.route('**/graphql', refuse)
    await goOn.tap()
    await expect(page.getByText('Not saved yet')).toBeVisible()
    await page.unroute('**/graphql', refuse)
    await page.getByRole('button', { name: /Try again/ }).tap()
    await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
  })

  test('says that many are scanning, rather than blame the photo or the box', async ({ app, page }) => {
    await page.addInitScript(() => localStorage.setItem('pomScanEditStepHintAutoShownKey', 'true'))
    const refuse = (route: Route) => {
      const isPhoto = route.request().headers()['content-type']?.startsWith('multipart')
      if (!isPhoto && route.request().postDataJSON().operationName !== 'PomAddPart') return route.fallback()
      return route.fulfill({ json: { errors: [{ message: 'Full', extensions: { code: 'TOO_BUSY' } }] } })
    }
    await app.openScanner()
    await page.route('**/graphql', refuse)
    await page.getByRole('button', { name: 'Take photo' }).tap()
    await expect(page.getByText('Many are scanning just now')).toBeVisible()
    await page.unroute('**/graphql', refuse)
    await page.getByRole('button', { name: /Try again/ }).tap()
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })

    await app.open()
    await app.openPage('/scanEdit', { scanId: await app.seedPocket('01') })
    await page.route('**/graphql', refuse)
    await page.getByRole('button', { name: 'Add', exact: true }).tap()
    await page.keyboard.press('Enter')
    await expect(page.getByText('Many are scanning just now')).toBeVisible()
  })

  test('loses the network in the middle, and the scan goes on when it is back', async ({ app, page }) => {
    await app.openScanner()
    await expect(page.getByRole('button', { name: 'Take photo' })).toBeEnabled()
    await page.context().setOffline(true)
    await page.getByRole('button', { name: 'Take photo' }).tap()
    await expect(page.getByText('Your photo is kept')).toBeVisible()
    await expect(page.getByRole('button', { name: 'Retake photo' })).toBeVisible()
    await page.getByRole('button', { name: /Try again/ }).tap()
    await expect(page.getByText('Your photo is kept')).toBeVisible()

    await page.context().setOffline(false)
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible({ timeout: 60_000 })
  })
})
