import type { Locator, Page, Route } from '@playwright/test'
import type { App } from './app'
import { type Translate, screens } from './screens'

/** An idea whose instructions have nine pages. */
const van = '/ideas/8ef02155-bbe7-5d76-850e-ff3222958372'

screens('instructions', async ({ app, page, takeScreenshot, translate, device }) => {
  await app.open()
  await app.seedPile('03')
  await app.open(van)
  await startBuilding(app, translate)
  await partCells(app).first().waitFor()
  await takeScreenshot('instructions/page')

  await partCells(app).first().tap()
  await takeScreenshot('instructions/where-a-part-lies')
  await title(app).tap()
  await takeScreenshot('instructions/all-pages')
  await app.visiblePage.locator('[aria-label$=" 9"]').tap()
  await takeScreenshot('instructions/finished')
  await app.visiblePage.getByTestId('instruction_page_8').tap()
  await takeScreenshot('instructions/parts')
  await app.pressBack()
  // Waits until the sheet no longer covers the page.
  await title(app).tap({ trial: true })
  await page.mouse.dblclick(device.width / 2, device.height / 2)
  await takeScreenshot('instructions/enlarged')
})

screens('instructions that fail or still load', async ({ app, page, takeScreenshot, translate }) => {
  await app.open(van)
  await mockPages(page, (route) => route.abort())
  await startBuilding(app, translate)
  await app.visiblePage.getByRole('alert').waitFor()
  await takeScreenshot('instructions/error')
  await page.unrouteAll()
  await mockPages(page, () => undefined)
  await app.open(van)
  await startBuilding(app, translate)
  await takeScreenshot('instructions/loading')
})

screens('parts taken out of pockets', async ({ app, page, takeScreenshot, translate }) => {
  await app.open()
  await app.seedPocket('01', { scan_number: 4, scan_name: 'Rainy Sunday' })
  await app.openPage('/builder', {
    ideaId: van.replace('/ideas/', ''),
    source: 'idea',
    partsSource: 'multiscan',
  })
  const openPart = async (tile: Locator) => {
    await app.button(translate('Next page')).waitFor()
    while (!(await tile.isVisible())) await app.tapButton(translate('Next page'))
    await tile.tap()
  }
  const brick = page.getByRole('dialog').getByTestId('recognition_scan_is_loaded').first()
  await openPart(app.visiblePage.getByRole('button', { name: /0\/\d+$/ }).first())
  await brick.tap()
  await takeScreenshot('instructions/parts-taken')
  await page.keyboard.press('Escape')
  await openPart(app.visiblePage.getByRole('button', { name: new RegExp(translate('Missing')) }).first())
  await page.getByRole('dialog').locator('[aria-pressed]').first().waitFor()
  await takeScreenshot('instructions/part-instead')
})

async function startBuilding(app: App, translate: Translate): Promise<void> {
  await app.visiblePage.getByRole('button', { name: translate('Start building'), exact: true }).tap()
  await app.visiblePage.getByTestId('instructionsScreen').waitFor()
}

const partCells = (app: App) => app.visiblePage.getByTestId('stavlinPartCell')
const title = (app: App) => app.visiblePage.getByRole('heading', { level: 1 })

/**
 * Mocks the request that loads the instructions. The idea's screen sends the same request with `first: 1` to
 * count the pages; that one isn't mocked.
 */
async function mockPages(page: Page, handler: (route: Route) => unknown): Promise<void> {
  await page.route('**/graphql', (route) =>
    route.request().postData()?.includes('"first":999') ? handler(route) : route.fallback(),
  )
}
