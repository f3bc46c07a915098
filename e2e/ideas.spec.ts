import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { expect, test, type App } from './app'

const cards = (app: App) => app.visiblePage.getByTestId('ideasScreenIdeasList')

test('a pile leads to ideas, and back to the same place among them', async ({ app, page }) => {
  await app.open()
  await app.seedPile('04')
  await app.selectTab('Ideas')
  await expect(app.visiblePage.getByText(/^\d+ bricks$/).first()).toBeVisible()
  await expect(cards(app).first()).toContainText(/(8|9|10)\d% match/)

  await app.row('Loose').tap()
  await page.getByText('No filter').tap()
  await page.getByRole('button', { name: 'Show' }).tap()
  await app.row('Any size').tap()
  await page.getByRole('button', { name: 'Small' }).tap()
  await page.getByRole('button', { name: 'Show' }).tap()
  await expect(app.row('Small')).toBeVisible()
  await app.row('Animals').tap()
  await expect(cards(app).filter({ hasText: 'Slow Freighter' })).toHaveCount(0)

  // Once the list has settled on this group, somewhere among the first.
  const name = await cards(app).nth(3).locator('span').first().innerText()
  const idea = cards(app).filter({ hasText: name })
  await expect(idea).toBeVisible()
  await idea.evaluate((card) => card.scrollIntoView({ block: 'center' }))
  const place = await idea.boundingBox()
  await idea.tap()
  await expect(app.heading(name)).toBeVisible()
  await app.row('Save').tap()
  await app.pressBack()
  await expect(app.row('Animals')).toHaveAttribute('aria-pressed', 'true')
  await expect.poll(() => idea.boundingBox()).toEqual(place)
  await expect(idea).toContainText('Saved')
  await app.row('Saved').tap()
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
  await app.row('Penguin').tap()
  await expect(app.heading('Penguin')).toBeVisible()
  await app.pressBack()
  await expect(field).toHaveValue('pengu')

  await field.fill('qwertz')
  await expect(app.visiblePage.getByText('Nothing found')).toBeVisible()
  await app.row('Cancel').tap()
  await expect(app.heading('Ideas')).toBeVisible()

  // Also when the page stands at once.
  await search.tap()
  await expect(field).toBeFocused()
})

test('in another language ideas are called otherwise, and found by it', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Ideas')
  await app.visiblePage.getByRole('button', { name: 'Search design by name or set number' }).tap()
  const field = page.getByRole('searchbox')
  await field.fill('duck')
  await expect(app.row('Nobody Fed the Duck')).toBeVisible()

  await app.selectTab('Profile')
  await app.visiblePage.getByTestId('myProfileSettingsButton').tap()
  await app.row('Account').tap()
  await app.visiblePage.getByRole('button', { name: 'Language' }).tap()
  await page.getByRole('button', { name: 'Deutsch' }).tap()

  for (let page = 0; page < 2; page++) await app.pressBack()
  // What was found before is there already.
  await app.tabBar.getByRole('button', { name: 'Ideen' }).tap()
  await expect(app.row('Die Ente hatte Hunger')).toBeVisible()
  await expect(app.row('Nobody Fed the Duck')).toHaveCount(0)
  await field.fill('Häuser')
  await app.row('Kleines Haus').tap()
  await expect(app.heading('Kleines Haus')).toBeVisible()
})

test('at the next start bricks and filters stand in their places before the server has answered', async ({
  app,
  page,
}) => {
  await app.open()
  await app.request(UpdatePoMUserSetCount, { set_num: 'T-340', set_count: 1 })
  await app.reload()
  await expect(app.row('No filter')).toBeVisible()
  const place = await app.heading('Ideas').boundingBox()

  await page.route('**/graphql', () => {})
  await app.reload()
  expect(await app.heading('Ideas').boundingBox()).toEqual(place)
  expect(await app.row('No filter').isVisible()).toBe(true)
})

test('who has no bricks yet sees all ideas, and where to begin', async ({ app, page }) => {
  await app.open()
  await app.selectTab('Ideas')
  await expect(cards(app).first()).toBeVisible()
  await app.row('Match my bricks').tap()
  await page.getByRole('button', { name: 'Get started' }).tap()
  await expect(app.tab('Workshop')).toHaveAttribute('aria-current', 'page')
})

test.describe('without the service worker', () => {
  test.use({ serviceWorkers: 'block' })

  test('a feed that cannot be loaded is not an empty one', async ({ app, page }) => {
    await page.route('**/graphql', (route) =>
      route.request().postData()?.includes('RbrStavlinSnB') ? route.abort() : route.fallback(),
    )
    await app.open()
    await app.selectTab('Ideas')
    await expect(app.visiblePage.getByRole('alert')).toContainText('Something went wrong')
    await page.unroute('**/graphql')
    await expect(cards(app).first()).toBeVisible()
  })
})
