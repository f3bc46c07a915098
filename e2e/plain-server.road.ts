import { spawn, type ChildProcess } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from './app'
import { runFolder } from './run-folder'

let server: ChildProcess
let url: string
test.beforeAll(async () => {
  const { TEST_SWITCHES: _, ...env } = process.env
  server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...env, PORT: '0', DATA_DIR: join(runFolder, 'plain-data') },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  url = await new Promise((resolve, reject) => {
    server.stdout!.on('data', (text: Buffer) => {
      const ready = /Ready: (\S+)/.exec(text.toString())
      if (ready) resolve(ready[1]!)
    })
    server.once('exit', () => reject(new Error('The server did not start')))
  })
})
test.afterAll(() => server.kill())

test('a server as people have it answers all that the app asks', async ({ app, page }) => {
  const refused: string[] = []
  page.on('response', async (response) => {
    if (!response.url().endsWith('/graphql')) return
    const { errors } = (await response.json().catch(() => ({}))) as { errors?: unknown }
    if (errors) refused.push(JSON.stringify(errors))
  })
  await app.open(url)
  await app.selectTab('Workshop')
  await app.shownPage.getByRole('button', { name: 'Try a demo scan' }).tap()
  await expect(page.getByText(/^\d+ ideas$/)).toBeVisible({ timeout: 60_000 })
  await page.getByRole('button', { name: 'Continue' }).tap()
  await expect(app.tab('Ideas')).toHaveAttribute('aria-current', 'page')
  for (const tab of ['Puzzles', 'Feed', 'Profile', 'Workshop'] as const) {
    await app.selectTab(tab)
    await expect(app.shownPage.getByRole('heading').first()).toBeVisible()
  }
  expect(refused).toEqual([])
})
