import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { expect, test, type App } from './app'

const cards = (app: App) => app.visiblePage.getByTestId('ideasScreenIdeasList')

test('a pile leads to ideas, and Back from an idea to the same scroll position', async ({ app, page }) => {
  await app.open()
  await app.seedPile('04')
  await app.selectTab('Ideas')
  await expect(app.visiblePage.getByText(/^\d+ bricks$/).first()).toBeVisible()
  await expect(cards(app).first()).toContainText(/(8|9|10)\d% match/)

  await app.button('Loose').tap()
  await page.getByText('No filter').tap()
  await page.getByRole('button', { name: 'Show' }).tap()
  await app.button('Any size').tap()
  await page.getByRole('button', { name: 'Small' }).tap()
  await page.getByRole('button', { name: 'Show' }).tap()
  await expect(app.button('Small')).toBeVisible()
  await app.button('Animals').tap()
  await expect(cards(app).filter({ hasText: 'Slow Freighter' })).toHaveCount(0)

  // Chooses an idea that is not at the top, so that the list has to scroll to it.
  const name = await cards(app).nth(3).locator('span').first().innerText()
  const idea = cards(app).filter({ hasText: name })
  await expect(idea).toBeVisible()
  await idea.evaluate((card) => card.scrollIntoView({ block: 'center' }))
  const position = await idea.boundingBox()
  await idea.tap()
  await expect(app.heading(name)).toBeVisible()
  await app.button('Save').tap()
  await app.pressBack()
  await expect(app.button('Animals')).toHaveAttribute('aria-pressed', 'true')
  await expect.poll(() => idea.boundingBox()).toEqual(position)
  await expect(idea).toContainText('Saved')
  await app.button('Saved').tap()
  await expect(cards(app)).toHaveCount(1)
})

test('an idea is found by its name', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Ideas')
  const search = app.visiblePage.getByRole('button', { name: 'Search design by name or set number' })
  await search.tap()
  const field = page.getByRole('searchbox')
  await expect(field).toBeFocused()
  await field.pressSequentially('pengu')
  await expect(app.visiblePage.getByText(/^\d ideas?$/)).toBeVisible()
  await app.button('Penguin').tap()
  await expect(app.heading('Penguin')).toBeVisible()
  await app.pressBack()
  await expect(field).toHaveValue('pengu')

  await field.fill('qwertz')
  await expect(app.visiblePage.getByText('Nothing found')).toBeVisible()
  await app.button('Cancel').tap()
  await expect(app.heading('Ideas')).toBeVisible()

  // The search page had to load the first time. Now it opens immediately, and must still focus the field.
  await search.tap()
  await expect(field).toBeFocused()
})

test('in another language, ideas have other names and are found by them', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Ideas')
  await app.visiblePage.getByRole('button', { name: 'Search design by name or set number' }).tap()
  const field = page.getByRole('searchbox')
  await field.fill('duck')
  await expect(app.button('Nobody Fed the Duck')).toBeVisible()

  await app.selectTab('Profile')
  await app.visiblePage.getByTestId('myProfileSettingsButton').tap()
  await app.button('Account').tap()
  await app.visiblePage.getByRole('button', { name: 'Language' }).tap()
  await page.getByRole('button', { name: 'Deutsch' }).tap()

  for (let page = 0; page < 2; page++) await app.pressBack()
  // The search is still open, and now shows its results in the new language.
  await app.tabBar.getByRole('button', { name: 'Ideen' }).tap()
  await expect(app.button('Die Ente hatte Hunger')).toBeVisible()
  await expect(app.button('Nobody Fed the Duck')).toHaveCount(0)
  await field.fill('Häuser')
  await app.button('Kleines Haus').tap()
  await expect(app.heading('Kleines Haus')).toBeVisible()
})

test('at the next start, bricks and filters are in place before the server has responded', async ({
  app,
  page,
}) => {
  await app.open()
  await app.request(UpdatePoMUserSetCount, { set_num: 'T-340', set_count: 1 })
  await app.reload()
  await expect(app.button('No filter')).toBeVisible()
  const position = await app.heading('Ideas').boundingBox()

  await page.route('**/graphql', () => {})
  await app.reload()
  expect(await app.heading('Ideas').boundingBox()).toEqual(position)
  expect(await app.button('No filter').isVisible()).toBe(true)
})

test('a user without bricks sees all ideas, and where to begin', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Ideas')
  await expect(cards(app).first()).toBeVisible()
  await app.button('Match my bricks').tap()
  await page.getByRole('button', { name: 'Get started' }).tap()
  await expect(app.tab('Workshop')).toHaveAttribute('aria-current', 'page')
})

test.describe('in Russian', () => {
  test.use({ locale: 'ru-RU', viewport: { width: 360, height: 640 } })

  test('with a font twice as large, the longest text at the bottom of a card still fits', async ({
    app,
    page,
  }) => {
    await app.open()
    await app.tabBar.getByRole('button', { name: 'Идеи' }).tap()
    const card = cards(app).filter({ hasText: 'Вдохновение' }).first()
    await expect(card).toBeVisible()
    await page.evaluate(() => (document.documentElement.style.fontSize = '200%'))
    const text = (await card.getByText('Вдохновение').boundingBox())!
    const { x, width } = (await card.boundingBox())!
    expect(text.x + text.width).toBeLessThan(x + width)
  })
})

test.describe('without the service worker', () => {
  test.use({ serviceWorkers: 'block' })

  test('a feed that fails to load shows an error instead of looking empty', async ({ app, page }) => {
    await app.mockOperation('RbrStavlinSnB', (route) => route.abort())
    await app.open()
    await app.selectTab('Ideas')
    await expect(app.visiblePage.getByRole('alert')).toContainText('Something went wrong')
    await page.unroute('**/graphql')
    await expect(cards(app).first()).toBeVisible()
  })
})
