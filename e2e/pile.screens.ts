import { tipKeys } from './app'
import { screens } from './screens'

screens('pile', async ({ app, page, takeScreenshot }) => {
  await app.open()
  const scanId = await app.seedPocket('demo', { scan_number: 3, scan_name: 'Rainy Sunday' })
  const tiles = app.visiblePage.getByTestId('recognition_scan_is_loaded')

  await app.openPage('/scan', { scanId })
  await tiles.first().waitFor()
  await page.waitForTimeout(800)
  await takeScreenshot('pile/tip')
  await page.getByTestId('pmTooltipPartStep').tap()
  await page.waitForTimeout(500)
  await takeScreenshot('pile/second-tip')
  await page.getByTestId('pmTooltipPartLongTap').tap()
  await tiles.nth(1).tap()
  await takeScreenshot('pile/pile')
  await tiles.nth(2).click({ button: 'right' })
  await takeScreenshot('pile/brick-menu')
  await page.getByRole('dialog').getByRole('button').nth(1).tap()
  await page.waitForTimeout(600)
  await takeScreenshot('pile/colour-menu')
  await app.pressBack()
  await tiles.nth(2).click({ button: 'right' })
  await page.getByRole('dialog').getByRole('button').first().tap()
  await page.getByTestId('pmScanSuggestedPart_0').waitFor()
  await page.waitForTimeout(800)
  await takeScreenshot('pile/finder-tip')
  await page.getByTestId('pmTooltipBestGuess').tap()
  await takeScreenshot('pile/finder')

  await app.openPage('/workshopParts', {})
  await page.waitForTimeout(1000)
  await takeScreenshot('pile/my-parts')
  await app.openPage('/partScreen', { partNumber: '3001' })
  await tiles.first().waitFor()
  await tiles.first().tap()
  await takeScreenshot('pile/part')
})

screens('searching for parts', async ({ app, page, takeScreenshot }) => {
  await app.setStorageFlags(...tipKeys)
  await app.open()
  await app.openPage('/workshopParts', {})
  await takeScreenshot('pile/my-parts-none')
  const scanId = await app.seedPocket('02', { scan_number: 12, scan_name: 'Everything out of the red box' })
  await app.openPage('/workshopParts', {})
  const groups = app.visiblePage.locator('header [aria-pressed]')
  await groups.nth(1).tap()
  await takeScreenshot('pile/my-parts-group')
  await groups.last().tap()
  await takeScreenshot('pile/my-parts-category')

  await app.openPage('/scan', { scanId })
  const brick = app.visiblePage.getByTestId('recognition_scan_is_loaded').nth(2)
  await brick.click({ button: 'right' })
  await page.getByRole('dialog').getByRole('button').first().tap()
  await page.getByTestId('pmScanSuggestedPart_0').waitFor()
  const finder = page.getByRole('dialog').last()
  await finder.locator('[aria-pressed]').nth(1).tap()
  await takeScreenshot('pile/finder-group')
  for (const [name, words] of Object.entries({ search: '2x4', nothing: 'qwertz' })) {
    await finder.getByRole('searchbox').fill(words)
    await page.waitForTimeout(1500)
    await takeScreenshot(`pile/finder-${name}`)
  }
})

screens('deleting a pile, and one that no longer exists', async ({ app, page, takeScreenshot }) => {
  await app.setStorageFlags(...tipKeys)
  await app.open()
  const scanId = await app.seedPocket('01', { scan_number: 12, scan_name: 'Everything out of the red box' })
  await app.openPage('/scan', { scanId })
  await page.getByTestId('pmScanEditBtn').tap()
  await takeScreenshot('pile/menu')
  await page.getByTestId('pmScanDeleteAcceptBtn').tap()
  await page.getByTestId('pmScanDeleteAcceptBtn').last().tap({ trial: true })
  await takeScreenshot('pile/delete')

  for (const name of ['/scan', '/scanEdit'] as const) {
    await app.openPage(name, { scanId: '00000000-0000-4000-8000-000000000000' })
    await takeScreenshot(name === '/scan' ? 'pile/gone' : 'review/gone')
  }
  await app.mockOperation('PomBBoxByScan', (route) => route.abort())
  for (const name of ['/scan', '/scanEdit'] as const) {
    await app.openPage(name, { scanId })
    await app.visiblePage.getByRole('alert').waitFor()
    await takeScreenshot(name === '/scan' ? 'pile/error' : 'review/error')
  }
})
