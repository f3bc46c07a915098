import { expect, test } from './app'

test('a user without bricks at hand tries the demo, and finds it in the workshop', async ({ app }) => {
  await app.open()
  await app.selectTab('Workshop')
  await expect(app.button('Scan for a quick play')).toBeVisible()
  await app.visiblePage.getByRole('button', { name: 'Try a demo scan' }).tap()
  await app.visiblePage.getByRole('button', { name: 'Continue' }).tap({ timeout: 60_000 })
  await expect(app.heading('Ideas')).toBeVisible()

  await app.selectTab('Workshop')
  await expect(app.visiblePage.getByText('Demo photo')).toBeVisible()
  const bricks = await app.visiblePage
    .getByText(/^\d+ bricks$/)
    .first()
    .textContent()

  await app.reload()
  await app.selectTab('Workshop')
  await expect(app.visiblePage.getByText(bricks!, { exact: true }).first()).toBeVisible()
  await app.visiblePage.getByRole('button', { name: 'Let’s go!' }).tap()
  await expect(app.heading('Ideas')).toBeVisible()
  await expect(app.visiblePage.getByText(bricks!, { exact: true }).first()).toBeVisible()
})

test('when the server is unreachable, the workshop shows an error instead of looking empty', async ({
  app,
  page,
}) => {
  await app.open()
  await app.seedPile()
  await app.selectTab('Workshop')
  await expect(app.button('Start over')).toBeVisible()

  await app.mockOperation('UserPartsData', (route) => route.abort())
  // Without cached data, the app doesn't know what was in the workshop before.
  await page.evaluate(async () => {
    await caches.delete('answers')
    localStorage.removeItem('lastPartsKey')
  })
  await app.reload()
  await app.selectTab('Workshop')
  await expect(app.visiblePage.getByRole('alert')).toBeVisible()
  await expect(app.button('Scan for a quick play')).toBeHidden()

  await page.unroute('**/graphql')
  await expect(app.button('Start over')).toBeVisible()
})
