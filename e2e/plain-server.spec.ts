import { join } from 'node:path'
import { spawnServer } from '../server/testing/spawn-server'
import { expect, test } from './app'
import { runFolder } from './run-folder'

let server: Awaited<ReturnType<typeof spawnServer>>
test.beforeAll(async () => {
  server = await spawnServer(join(runFolder, 'plain-data'), { TEST_SWITCHES: '0' })
})
test.afterAll(() => server.program.kill())

test('a server without test switches refuses no request of the app', async ({ app, page }) => {
  const refusals: string[] = []
  page.on('response', async (response) => {
    if (!response.url().endsWith('/graphql')) return
    const { errors } = (await response.json().catch(() => ({}))) as { errors?: unknown }
    if (errors) refusals.push(JSON.stringify(errors))
  })
  await app.open(server.url)
  await app.selectTab('Workshop')
  await app.visiblePage.getByRole('button', { name: 'Try a demo scan' }).tap()
  await expect(page.getByText(/^\d+ ideas$/)).toBeVisible({ timeout: 60_000 })
  await page.getByRole('button', { name: 'Continue' }).tap()
  await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
  for (const tab of ['Puzzles', 'Feed', 'Profile', 'Workshop'] as const) {
    await app.selectTab(tab)
    await expect(app.visiblePage.getByRole('heading').first()).toBeVisible()
  }
  expect(refusals).toEqual([])
})
