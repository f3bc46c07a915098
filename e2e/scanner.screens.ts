/*
 * Takes the scanner through aiming, searching, reveal, discard and its failures, and saves a
 * screenshot of each state. Each `screens` call becomes one test per device profile, so elements
 * are found by test id, role, position or data attribute, or by a label that `translate` supplies.
 * Mocked operations hold or break single requests to reach states that pass too quickly or need a
 * failure.
 */
import { type App, test } from './app'
import { cameraOver, createEmptyTablePhoto } from './camera'
import { screens } from './screens'

// Requests made by a service worker don't reach Playwright's page routes, so a worker could get
// past the mocked operations.
test.use({ ...cameraOver('03'), serviceWorkers: 'block' })

/**
 * Without the flag, a first launch opens a tutorial dialog in front of the shutter.
 */
async function openScanner(app: App): Promise<void> {
  await app.setStorageFlags('scanFirstLaunchKey')
  await app.open()
  await app.tapNotification('stavlin://scanner')
  await app.visiblePage.getByTestId('scannerScreen').waitFor()
}

screens('a scan', async ({ app, page, takeScreenshot }) => {
  await openScanner(app)
  const shutter = page.getByTestId('takePhotoButton')
  const viewfinder = page.getByTestId('viewfinder')
  await page.locator('[data-testid=takePhotoButton]:enabled').waitFor()
  await takeScreenshot('scanner/aiming')

  // The handler neither answers nor aborts the route, so the request stays pending and the scan
  // can't get past searching.
  await app.mockOperation('SaveScanDraft', () => undefined)
  await shutter.tap()
  await page.waitForTimeout(1500)
  await takeScreenshot('scanner/searching')
  // Removes the hanging handler, otherwise the second scan below would never get an answer either.
  await page.unrouteAll()
  await app.visiblePage.getByRole('button').nth(1).tap()
  await takeScreenshot('scanner/discard')
  await page.getByRole('alertdialog').getByRole('button').first().tap()
  // Waits until the discarded scan is gone, so that the locators below can't match its viewfinder.
  await viewfinder.waitFor({ state: 'detached' })

  await openScanner(app)
  await page.locator('[data-testid=takePhotoButton]:enabled').tap()
  await viewfinder.and(page.locator('[data-frame=bottom]')).waitFor({ timeout: 30_000 })
  // With the 500 ms that `takeScreenshot` waits, the picture is taken about 1.2 seconds into the
  // frame's movement.
  await page.waitForTimeout(700)
  await takeScreenshot('scanner/harvest')
  await viewfinder.and(page.locator('[data-stage=found]')).waitFor()
  await takeScreenshot('scanner/reveal')
  await page.getByTestId('submitButton').waitFor()
  await takeScreenshot('scanner/finished')
  await app.mockOperation('UseScanDraft', (route) => route.abort())
  await page.getByTestId('submitButton').tap()
  await takeScreenshot('scanner/not-kept')
})

screens('a scan for a pocket', async ({ app, page, takeScreenshot, translate }) => {
  await app.setStorageFlags('pomScanFirstLaunchKey')
  await app.openPage('/scanner', { mode: 'multiscan', source: 'pockets_workshop' })
  await page
    .getByRole('dialog')
    .getByRole('button', { name: translate('Next') })
    .tap()
  const shutter = page.locator('[data-testid=takePhotoButton]:enabled')
  await shutter.waitFor()
  await takeScreenshot('scanner/aiming-for-pocket')
  await shutter.tap()
  await page.getByTestId('submitButton').waitFor({ timeout: 60_000 })
  await takeScreenshot('scanner/pocket-finished')
})

screens('a scan that fails', async ({ app, page, takeScreenshot }) => {
  await openScanner(app)
  const shutter = page.locator('[data-testid=takePhotoButton]:enabled')
  await shutter.waitFor()
  await app.mockOperation('SaveScanDraft', (route) => route.abort())
  await shutter.tap()
  await page.locator('[data-stage=failed]').waitFor({ timeout: 20_000 })
  await takeScreenshot('scanner/failed')

  // Lets the photo go through after the reload, while only the counting of ideas fails.
  await page.unrouteAll()
  await app.mockOperation('CountDraftIdeas', (route) => route.abort())
  // After a reload, the app sends the photo again by itself.
  await app.reload()
  await page.locator('[data-stage=found]').waitFor({ timeout: 30_000 })
  await page.waitForTimeout(4000)
  await takeScreenshot('scanner/no-ideas-counted')
})

screens('a scan without bricks or camera', async ({ app, page, takeScreenshot }) => {
  await openScanner(app)
  const choosePhoto = async (name: string, buffer: Buffer) => {
    // Starts listening before the tap, because the event could otherwise fire unnoticed. The
    // promise is awaited only after the tap.
    const fileChooser = page.waitForEvent('filechooser')
    await page
      .getByTestId('scannerScreen')
      .getByRole('button')
      .filter({ has: page.locator('svg') })
      .last()
      .tap()
    await (await fileChooser).setFiles({ name, mimeType: 'image/png', buffer })
  }
  await choosePhoto('text.png', Buffer.from('no picture'))
  await app.visiblePage.getByRole('alert').waitFor()
  await takeScreenshot('scanner/unreadable-photo')

  // Init scripts run when a page loads, so the replaced camera function takes effect only with the
  // reload below.
  await page.addInitScript(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', 'NotAllowedError'))
  })
  await app.reload()
  await app.visiblePage.getByRole('alert').waitFor()
  await takeScreenshot('scanner/no-camera-access')

  // The keys become part of the file names: `scanner/no-camera` and `scanner/busy-camera`.
  for (const [name, error] of Object.entries({ no: 'NotFoundError', busy: 'NotReadableError' })) {
    // The function runs in the browser, where the loop variable doesn't exist, so the error name
    // is passed as an argument.
    await page.addInitScript((error) => {
      navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', error))
    }, error)
    await app.reload()
    await app.visiblePage.getByRole('alert').waitFor()
    await takeScreenshot(`scanner/${name}-camera`)
  }

  // The camera still fails at this point, so choosing a file has to work without one.
  await choosePhoto('table.png', await createEmptyTablePhoto())
  await page.getByRole('dialog').waitFor({ timeout: 30_000 })
  await takeScreenshot('scanner/warning')
  await app.pressBack()
  await takeScreenshot('scanner/without-parts')
})
