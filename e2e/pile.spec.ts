import type { Locator } from '@playwright/test'
import { RbrStavlinSnB } from '../src/features/ideas/operations.generated'
import { PomBBoxByScan, PomUpdateParts } from '../src/features/pile/operations.generated'
import { type App, expect, test, tipKeys } from './app'
import { photoPath } from './camera'

test.use({ contextOptions: { reducedMotion: 'reduce' } })

test.beforeEach(({ app }) => app.setStorageFlags(...tipKeys, 'pomScanFirstLaunchKey'))

test('a user scans a new pocket and reviews it step by step', async ({ app, page }) => {
  test.slow()
  await app.openPage('/scanner', { mode: 'multiscan', source: 'pockets_workshop' })
  await page.getByRole('dialog').getByRole('button', { name: 'Next' }).tap()
  const fileChooser = page.waitForEvent('filechooser')
  await page.getByRole('alert').getByRole('button', { name: 'Choose from library' }).tap()
  await (await fileChooser).setFiles(photoPath('02'))
  await page.getByTestId('submitButton').tap({ timeout: 30_000 })

  // The user adds a box for a brick that the app has missed.
  await expect(app.heading('Bounding boxes')).toBeVisible()
  await page.getByTestId('pmScanEditBBoxAdd').tap()
  await app.tapButton('Confirm')
  await app.tapButton('Next')

  // The user corrects the shape of a brick by choosing one of the suggestions.
  const rows = app.visiblePage.getByTestId(/^pmScanEditChangeStepToClass_/)
  await expect(rows.first()).toBeVisible()
  await rows.first().tap()
  const guess = page.getByTestId('pmScanSuggestedPart_1')
  const number = (await guess.innerText()).split('\n').at(-1)!
  await guess.tap()
  await expect(rows.first()).toContainText(number)
  // The app now asks about the next uncertain brick. Back returns to the list of bricks.
  await app.pressBack()

  await scrollThroughShapes(app)
  const colours = page.getByTestId('pmScanEditChangeStepToColor')
  await colours.tap()
  await expect(app.heading('Colors')).toBeVisible()
  // Reloads the page in the middle of the review, because the phone may close the app at any time.
  await app.reload()
  await expect(app.heading('Colors')).toBeVisible()
  await app.visiblePage.getByRole('tab').first().tap()
  await app.pressBack()
  await expect(app.heading('Shapes')).toBeVisible()
  await colours.tap()
  const done = app.button('Done!')
  while (!(await done.isVisible())) await app.visiblePage.getByRole('button', { name: 'Next' }).tap()
  await done.tap()
  await expect(app.heading("You've crafted your first pocket")).toBeVisible()
})

test('Back leads from the last step of a review through the earlier ones to the workshop', async ({
  app,
}) => {
  await app.open()
  await app.openPage('/scanEdit', { scanId: await app.seedPocket('01'), isNew: true })
  await app.tapButton('Next')
  await app.visiblePage.getByTestId('pmScanEditChangeStepToColor').tap()
  await expect(app.heading('Colors')).toBeVisible()
  // Reloads the page in the middle of the review, because the phone may close the app at any time.
  await app.reload()
  for (const step of ['Colors', 'Shapes', 'Bounding boxes']) {
    await expect(app.heading(step)).toBeVisible()
    await app.pressBack()
  }
  await expect(app.heading('Workshop')).toBeVisible()
})

test('quick taps correct a pile, and a change that cannot be saved is reverted', async ({ app, page }) => {
  test.slow()
  await app.open()
  const scanId = await app.seedPocket('01', { scan_number: 7 })
  await app.openPage('/scan', { scanId })
  const tiles = app.visiblePage.getByTestId('recognition_scan_is_loaded')
  for (const index of [0, 1, 2]) await tiles.nth(index).tap()
  await expect(app.visiblePage.getByText('Removed', { exact: true })).toHaveCount(3)
  await app.reload()
  await expectRemoved(app, 3)

  await app.mockOperation('PomUpdateParts', (route) => route.abort())
  await tiles.first().tap()
  await expect(page.getByText('Couldn’t save that')).toBeVisible()
  await expect(tiles.first()).toHaveAttribute('aria-pressed', 'true')
  await page.unrouteAll()

  // A colour filter shows only the bricks of its colour.
  const chip = app.visiblePage.getByTestId('pmScanEditColorFilterItemName_0')
  const count = Number((await chip.innerText()).match(/\d+/)![0])
  await chip.tap()
  await expect(chip).toHaveAttribute('aria-pressed', 'true')
  await expect(tiles.and(page.locator('[aria-pressed=true]'))).toHaveCount(count)

  await page.getByTestId('pmScanEditBtn').tap()
  // The confirm button is disabled at first, so that the second of two quick taps doesn't delete the pocket.
  const disabledMs = await page.getByTestId('pmScanDeleteAcceptBtn').evaluate(async (opener: HTMLElement) => {
    opener.click()
    const confirmSelector = '[aria-label="Delete pocket?"] [data-testid=pmScanDeleteAcceptBtn]'
    const findConfirmButton = () => document.querySelector<HTMLButtonElement>(confirmSelector)
    const nextFrame = () => new Promise(requestAnimationFrame)
    while (!findConfirmButton()) await nextFrame()
    const start = performance.now()
    while (findConfirmButton()!.disabled) await nextFrame()
    return performance.now() - start
  })
  expect(disabledMs).toBeGreaterThan(500)
  await page.getByTestId('pmScanDeleteAcceptBtn').last().tap()
  await expect(page.getByTestId('pmScanBackBtn')).toHaveCount(0)

  // A link or another phone may still lead to the deleted pocket.
  await app.openPage('/scan', { scanId })
  await expect(page.getByText('This pocket is no longer here')).toBeVisible()
  await app.button('Back').last().tap()
  await expect(page.getByTestId('pmScanBackBtn')).toHaveCount(0)
})

test('a brick gets only one box, even if the response is lost', async ({ app, page }) => {
  await app.open()
  const scanId = await app.seedPocket('01')
  const count = async () => (await app.request(PomBBoxByScan, { scanId, width: 327 })).scan_bboxes!.length
  const before = await count()
  await app.openPage('/scanEdit', { scanId })
  const countRequests = await app.loseFirstResponse('PomAddPart')
  await page.getByTestId('pmScanEditBBoxAdd').tap()
  await app.button('Confirm').dblclick()
  await expect.poll(countRequests).toBe(2)
  // The second tap must not press the "Next" button, which has replaced "Confirm".
  await expect(app.heading('Bounding boxes')).toBeVisible()
  await app.waitForNetworkIdle()
  await expect(page.getByText('Couldn’t save that')).toHaveCount(0)
  expect(await count()).toBe(before + 1)
})

test('a double tap in the part finder changes no other brick', async ({ app, page }) => {
  await app.open()
  await app.openPage('/scanEdit', { scanId: await app.seedPocket('demo') })
  await app.tapButton('Next')
  const rows = app.visiblePage.getByTestId(/^pmScanEditChangeStepToClass_/)
  const unknownRows = rows.filter({ hasText: 'Unknown' })
  await expect(rows.first()).toBeVisible()
  const unknownCount = await unknownRows.count()
  await rows.first().tap()
  // The finder continues with the next uncertain brick.
  const finder = page.getByRole('dialog')
  await finder.getByRole('button', { name: 'Mark as unknown' }).dblclick()
  await expect(finder.getByRole('heading', { name: 'Best guesses' })).toBeVisible()

  // The parts of a category appear where the categories were. Choosing one would lead back to the guesses.
  await finder.getByRole('button', { name: 'Plates', exact: true }).first().tap()
  const categories = finder.getByRole('button', { name: /^Plates/ })
  await categories.last().dblclick()
  await page.waitForTimeout(400)
  await expect(finder.getByRole('heading', { name: 'Plates' })).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(finder).toHaveCount(0)
  await expect(unknownRows).toHaveCount(unknownCount + 1)
})

test('with a font twice as large, no name of a shape is broken within a word', async ({ app, page }) => {
  await page.setViewportSize({ width: 360, height: 640 })
  await app.open()
  const scanId = await app.seedPocket('01')
  const { scan_bboxes: bricks } = await app.request(PomBBoxByScan, { scanId, width: 327 })
  const bracket = { part_id: bricks![0]!.part_id!, part_num: '36841' }
  await app.request(PomUpdateParts, { scanId, width: 327, parts: [bracket] })
  await app.openPage('/scanEdit', { scanId })
  await app.tapButton('Next')
  await page.evaluate(() => (document.documentElement.style.fontSize = '200%'))
  const name = app.visiblePage.getByText('Functional, Brackets').first()
  const countLines = () =>
    name.evaluate((element) => {
      const word = document.createRange()
      word.setStart(element.firstChild!, 0)
      word.setEnd(element.firstChild!, 'Functional,'.length)
      return word.getClientRects().length
    })
  await expect.poll(countLines).toBe(1)
})

test('a swipe deletes a brick, unless the phone interrupts it', async ({ app, page }) => {
  await app.open()
  const scanId = await app.seedPocket('01')
  const countBricks = async () =>
    (await app.request(PomBBoxByScan, { scanId, width: 327 })).scan_bboxes!.length
  const before = await countBricks()
  await app.openPage('/scanEdit', { scanId })
  await app.tapButton('Next')
  await expect(app.heading('Shapes')).toBeVisible()

  await app.swipe('left', { distancePx: 300, isInterrupted: true })
  await expect(page.locator('[data-swiped]')).toHaveCount(0)
  await app.waitForNetworkIdle()
  expect(await countBricks()).toBe(before)

  await app.swipe('left', { distancePx: 300 })
  await expect.poll(countBricks).toBe(before - 1)
})

test('a pocket keeps its new label, even if the response is lost', async ({ app, page }) => {
  await app.open()
  await app.openPage('/scan', { scanId: await app.seedPocket('01', { scan_name: 'Red' }) })
  await app.visiblePage.getByTestId('recognition_scan_is_loaded').first().tap()
  const countRequests = await app.loseFirstResponse('PomUpdateScan')
  await page.getByTestId('pmScanEditBtn').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Edit number and label' }).tap()
  await page.getByRole('textbox', { name: 'Add a custom label' }).fill('Blue')
  await page.getByRole('button', { name: 'Save' }).tap()
  await expect.poll(countRequests).toBe(2)
  await app.waitForNetworkIdle()
  await expect(app.visiblePage.getByText('Blue', { exact: true })).toBeVisible()
})

test('while building, parts are taken out of the pockets, and other parts can replace missing ones', async ({
  app,
  page,
}) => {
  test.slow()
  await app.open()
  const scanId = await app.seedPocket('01')
  const feedVariables = { data_source: 'POM', match_threshold: 0, page_size: 200, cursor: '' } as const
  const { rbr_stavlin_snb: feed } = await app.request(RbrStavlinSnB, {
    ...feedVariables,
    width: 327,
    recreateAvatar: false,
  })
  // Finds an idea for which the pocket has some parts, but lacks others completely.
  const { node: idea } = feed!.edges.find((edge) => {
    const { part_count, user_parts } = edge!.node
    return user_parts!.user_part_count! > 0 && user_parts!.user_part_count! < part_count! * 0.6
  })!
  const builderArgs = { ideaId: idea.id!, source: 'idea', partsSource: 'multiscan' } as const
  await app.openPage('/builder', builderArgs)

  const brick = page.getByRole('dialog').getByTestId('recognition_scan_is_loaded').first()
  const closeButton = page.getByRole('dialog').getByRole('button', { name: 'Close' })
  const foundPart = app.visiblePage.getByRole('button', { name: /0\/\d+$/ }).first()
  await turnToPageWith(app, foundPart)
  const name = (await foundPart.getAttribute('aria-label'))!
  await foundPart.tap()
  await brick.tap()
  await expect(page.getByRole('dialog').getByText(/Picked 1 of/)).toBeVisible()
  await closeButton.tap()
  await expect(app.button(name.replace(/0(\/\d+)$/, '1$1'))).toBeVisible()

  const missingPart = app.visiblePage.getByRole('button', { name: /Missing/ }).first()
  await turnToPageWith(app, missingPart)
  await missingPart.tap()
  await page.getByRole('searchbox').fill('3001')
  await page.getByRole('dialog').getByText('3001', { exact: true }).tap()
  await brick.tap()
  await expect(page.getByRole('dialog').getByText(/Picked 1 of/)).toBeVisible()

  // The pocket now lists both bricks as removed.
  await app.openPage('/scan', { scanId })
  await expectRemoved(app, 2)

  // The user puts both bricks back into the pocket. The next build then starts from the beginning.
  const removed = app.visiblePage
    .getByTestId('recognition_scan_is_loaded')
    .and(page.locator('[aria-pressed=false]'))
  await removed.first().tap()
  await removed.first().tap()
  await expect(removed).toHaveCount(0)
  await app.waitForNetworkIdle()
  await app.openPage('/builder', builderArgs)
  await app.waitForNetworkIdle()
  await turnToPageWith(app, app.button(name))
  await expect(app.button(name)).toBeVisible()
})

test('Back leads from a category of the user’s parts or a search to the group, and only then to the workshop', async ({
  app,
  page,
}) => {
  test.slow()
  await app.open()
  await app.seedPockets('demo')
  await app.selectTab('Workshop')
  await page.getByRole('tab', { name: 'Pockets' }).tap()
  await app.visiblePage.getByRole('button', { name: /in pockets/ }).tap()
  await app.tapButton('Bricks')
  const category = app.visiblePage.getByRole('button', { name: /^[A-Z].*\d+$/ })
  await category.nth(1).tap()
  await expect(app.button('Bricks /')).toBeVisible()
  await app.pressBack()
  await expect(app.button('Bricks /')).toHaveCount(0)
  await expect(category.first()).toBeVisible()

  const search = app.visiblePage.getByRole('searchbox')
  await search.tap()
  await search.fill('2×4')
  const count = app.visiblePage.getByText(/results?$/)
  await expect(count).toBeVisible()
  // A failed search must not show the number of results of an earlier one.
  await page.route('**/graphql', (route) => route.abort())
  await search.fill('2×3')
  await expect(app.visiblePage.getByText('You’re offline')).toBeVisible()
  await expect(count).toHaveCount(0)
  await page.unroute('**/graphql')
  await search.fill('2×4')
  await expect(count).toBeVisible()
  // The user opens a part from the results. Back then returns to the search.
  await app.visiblePage.getByRole('button', { name: /2×4/ }).first().tap()
  await expect(search).toHaveCount(0)
  await app.pressBack()
  await expect(search).toHaveValue('2×4')
  await app.pressBack()
  await expect(search).toHaveValue('')
  await expect(category.first()).toBeVisible()
  await app.pressBack()
  await expect(app.heading('Workshop')).toBeVisible()
})

/** Turns to the page of the instructions that contains `tile`. */
async function turnToPageWith(app: App, tile: Locator): Promise<void> {
  await expect(app.button('Next page')).toBeVisible()
  for (const buttonName of ['Previous page', 'Next page'])
    while (!(await tile.isVisible()) && (await app.button(buttonName).isEnabled()))
      await app.tapButton(buttonName)
}

/**
 * Scrolls to the removed bricks and checks their number. They are listed below all others, and rendered only
 * near the screen.
 */
async function expectRemoved(app: App, count: number): Promise<void> {
  await app.page.mouse.move(180, 500)
  await expect(async () => {
    await app.page.mouse.wheel(0, 2000)
    await expect(app.heading(`Removed ${count}`)).toBeInViewport({ timeout: 300 })
  }).toPass()
}

/** Scrolls to the last brick. Only then does the button that leads to the colours say "Next". */
async function scrollThroughShapes({ visiblePage }: App): Promise<void> {
  await expect(async () => {
    await visiblePage.getByTestId('shapesList').evaluate((list) => list.scrollBy(0, 2000))
    await expect(visiblePage.getByTestId('pmScanEditChangeStepToColor')).toHaveText('Next', { timeout: 300 })
  }).toPass()
}
