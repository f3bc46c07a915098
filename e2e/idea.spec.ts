import { UpdatePoMUserSetCount } from '../src/features/ideas/idea-page/operations.generated'
import { expect, test } from './app'

test('an idea is saved, compared with other parts and shared', async ({ app, page, context }) => {
  test.slow()
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await app.open()
  await app.request(UpdatePoMUserSetCount, { set_num: 'T-340', set_count: 1 })
  await app.seedPile('demo', true)
  await app.selectTab('Ideas')
  const card = app.visiblePage.getByTestId('ideasScreenIdeasList').first()
  const name = await card.locator('span').first().innerText()
  await card.tap()
  await expect(app.heading(name)).toBeVisible()
  await expect(app.tabBar).toBeHidden()

  const save = app.button('Save')
  await save.tap()
  await expect(save).toHaveAttribute('aria-pressed', 'true')

  await expect(app.visiblePage.getByRole('tab', { name: 'In play' })).toBeVisible()
  await app.visiblePage.getByRole('button', { name: 'Quick Play' }).tap()
  // Waits until the list has unfolded. Otherwise Playwright would scroll, which closes the list.
  const sets = app.visiblePage.getByRole('button', { name: 'My sets' })
  await expect(sets).toBeInViewport({ ratio: 0.99 })
  await sets.tap()
  await expect(app.visiblePage.getByRole('tab', { name: 'In sets' })).toBeVisible()

  // Users can't post a build from the demo scan, but they can post one from their own sets.
  await app.visiblePage.getByRole('button', { name: /building/ }).tap()
  await expect(app.visiblePage.getByTestId('builderTakePhotoButton')).toBeVisible()
  await app.button('Back').tap()

  await app.button('Share').tap()
  await page.getByRole('button', { name: 'Copy link' }).tap()
  await expect(page.getByText('Link copied')).toBeVisible()
  const link = await page.evaluate(() => navigator.clipboard.readText())

  // The user has chosen their sets only on the idea's page. The list of ideas still uses the quick-play scan.
  await app.pressBack()
  await expect(card).toContainText(name)
  await expect(card).toContainText('Saved')
  await expect(app.visiblePage.getByRole('button', { name: 'Quick Play' })).toBeVisible()

  await app.open(link)
  await expect(app.heading(name)).toBeVisible()
  await expect(save).toHaveAttribute('aria-pressed', 'true')
  await app.button('Back').tap()
  await expect(app.tab('Feed')).toHaveAttribute('aria-current', 'page')
})

test('quick taps on the number of sets all count, even if the user leaves right after them', async ({
  app,
}) => {
  const street = '/ideas/c2db3a96-125a-52ba-a45a-d45a8db106bb'
  const count = app.visiblePage.getByRole('status')
  await app.open(street)
  for (let tap = 0; tap < 4; tap++) await app.button('Add').tap()
  await app.reload()
  await expect(count.filter({ hasText: '4' })).toBeVisible()
  await expect(app.visiblePage.getByText(/^(\d+)\/\1\s·/)).toBeVisible()

  await app.button('Add').tap()
  await app.pressBack()
  await app.open(street)
  await expect(count.filter({ hasText: '5' })).toBeVisible()
})

test('an idea that fails to load says so, and loads once the network is back', async ({ app, page }) => {
  await app.mockOperation('GetPocketIdea', (route) => route.abort())
  await app.open('/ideas/fb682e79-4f54-5eb6-9393-20a3a760995f')
  await expect(app.visiblePage.getByRole('alert')).toContainText('Something went wrong')
  await page.unroute('**/graphql')
  await expect(app.heading('Toasty')).toBeVisible()
})

test('an idea that a user has sent in can be reported, and is then hidden from whoever reported it', async ({
  app,
  friend,
}) => {
  await app.open()
  await app.seedIdea('Boat', 'It sinks.')
  await app.selectTab('Profile')
  await app.page.getByTestId('userProfileSwitcherIdeasKey').tap()
  await app.page.getByTestId('ideaCell').tap()
  await expect(app.visiblePage.getByText('It sinks.')).toBeVisible()

  const state = await app.page.evaluate(() => JSON.stringify(history.state))
  const link = `/ideas/${/"name":"\/ideaDetail","args":{"id":"([\w-]+)/.exec(state)![1]}`
  await friend.open(link)
  await friend.tapButton('More...')
  await friend.page.getByRole('button', { name: 'Report' }).tap()
  await friend.page.getByTestId('reportReasonCell').first().tap()
  await expect(friend.page.getByText('Thank you for letting us know')).toBeVisible()
  await friend.page.getByRole('button', { name: 'Close' }).last().tap()
  await friend.page.evaluate(() => navigator.serviceWorker.ready)
  // The idea stays hidden even offline, where the app uses cached responses.
  for (const isOffline of [true, false]) {
    await friend.page.context().setOffline(isOffline)
    await friend.open(link)
    await expect(friend.visiblePage.getByText('This idea is no longer here')).toBeVisible()
  }

  // When deleting fails, the idea stays.
  await app.page.context().setOffline(true)
  await app.tapButton('More...')
  await app.page.getByRole('button', { name: 'Delete idea' }).tap()
  await expect(app.page.getByText('Something went wrong. Try again')).toBeVisible()
  await expect(app.visiblePage.getByText('It sinks.')).toBeVisible()
})
