import type { Locator, Page, Route } from '@playwright/test'
import type { App } from './app'
import { type Say, screens } from './screens'

/** A van of nine pages. */
const van = '/ideas/8ef02155-bbe7-5d76-850e-ff3222958372'

screens('instructions', async ({ app, page, show, say, look }) => {
  await app.open()
  await app.havePile('03')
  await app.open(van)
  await startBuilding(app, say)
  await part(app).first().waitFor()
  await show('instructions/page')

  await part(app).first().tap()
  await show('instructions/where-a-part-lies')
  await title(app).tap()
  await show('instructions/all-pages')
  await app.shownPage.locator('[aria-label$=" 9"]').tap()
  await show('instructions/finished')
  await app.shownPage.getByTestId('instruction_page_8').tap()
  await show('instructions/parts')
  await app.pressBack()
  await page.mouse.dblclick(look.width / 2, look.height / 2)
  await show('instructions/enlarged')
})

screens('instructions that are on their way, or not to be had', async ({ app, page, show, say }) => {
  await app.open(van)
  await answerPages(page, (route) => route.abort())
  await startBuilding(app, say)
  await app.shownPage.getByRole('alert').waitFor()
  await show('instructions/error')
  await page.unrouteAll()
  await answerPages(page, () => undefined)
  await app.open(van)
  await startBuilding(app, say)
  await show('instructions/loading')
})

screens('parts out of pockets', async ({ app, page, show, say }) => {
  await app.open()
  await app.havePocket('01', { scan_number: 4, scan_name: 'Rainy Sunday' })
  await app.openPage('/builder', {
    ideaId: van.replace('/ideas/', ''),
    source: 'idea',
    partsSource: 'multiscan',
  })
  const turnTo = async (tile: Locator) => {
    await app.row(say('Next page')).waitFor()
    while (!(await tile.isVisible())) await app.tapRow(say('Next page'))
    await tile.tap()
  }
  const brick = page.getByRole('dialog').getByTestId('recognition_scan_is_loaded').first()
  await turnTo(app.shownPage.getByRole('button', { name: /0\/\d+$/ }).first())
  await brick.tap()
  await show('instructions/parts-taken')
  await page.keyboard.press('Escape')
  await turnTo(app.shownPage.getByRole('button', { name: new RegExp(say('Missing')) }).first())
  await page.getByRole('dialog').locator('[aria-pressed]').first().waitFor()
  await show('instructions/part-instead')
})

async function startBuilding(app: App, say: Say): Promise<void> {
  await app.shownPage.getByRole('button', { name: say('Start building'), exact: true }).tap()
  await app.shownPage.getByTestId('instructionsScreen').waitFor()
}

const part = (app: App) => app.shownPage.getByTestId('stavlinPartCell')
const title = (app: App) => app.shownPage.getByRole('heading', { level: 1 })

async function answerPages(page: Page, answer: (route: Route) => unknown): Promise<void> {
  await page.route('**/graphql', (route) =>
    route.request().postData()?.includes('"first":999') ? answer(route) : route.fallback(),
  )
}
