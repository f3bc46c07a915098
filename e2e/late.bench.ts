import { mkdir, writeFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { expect, lessonKeys, test, tipKeys } from './app'
import { launchOptions } from './browser'
import { printResult } from './measure'

/** A typical delay on a mobile network. */
const responseDelayMs = 500
/** White frames are saved here as pictures; with `FILM=1`, all frames. */
const filmFolder = 'test-results/film'

test.use({
  trace: 'off',
  // Shows each frame only once it is completely painted. Otherwise a busy machine could cause white frames,
  // not only the app.
  launchOptions: launchOptions('--run-all-compositor-stages-before-draw'),
})

test('nothing flashes or jumps while the server responds slowly', async ({ app, page }) => {
  test.setTimeout(600_000)
  await app.setStorageFlags(...lessonKeys, ...tipKeys, 'pomScanFirstLaunchKey')
  await app.open()
  await app.seedPile('demo')
  await app.seedPocket('01', { scan_number: 1, scan_name: '' })
  await app.reload()
  await page.waitForTimeout(3000)
  await page.route('**/graphql', async (route) => {
    await wait(responseDelayMs)
    await route.fallback()
  })
  const transitions: Transition[] = []
  const record = async (name: string, tap: () => Promise<unknown>) =>
    transitions.push(await recordTransition(page, name, tap))
  const back = async () => {
    await app.pressBack()
    await page.waitForTimeout(1000)
  }

  for (const tab of ['Workshop', 'Ideas', 'Puzzles', 'Feed', 'Profile'] as const)
    await record(tab, () => app.tab(tab).tap())

  await app.selectTab('Ideas')
  await record('an idea', () => app.visiblePage.getByTestId('ideasScreenIdeasList').first().tap())
  await record('its instructions', () => app.visiblePage.locator('footer button').last().tap())
  await back()
  await back()
  await record('search', () => app.button('Search design by name or set number').tap())
  await back()

  await app.selectTab('Workshop')
  // Waits until the workshop is visible, not only selected in the tab bar. Otherwise the next tap could hit a
  // similar button on the page of ideas.
  await expect(app.heading('Workshop')).toBeVisible()
  await record('the pile', () =>
    app.visiblePage
      .getByRole('button', { name: /bricks/ })
      .first()
      .tap(),
  )
  await back()
  await app.visiblePage.getByRole('tab', { name: 'Pockets' }).tap()
  await page.waitForTimeout(1000)
  await record('pockets', () => app.visiblePage.getByRole('button', { name: 'My pockets' }).tap())
  await record('a pocket', () => app.visiblePage.getByTestId('pmScansFeedScan_0').tap())
  await record('its review', () => app.visiblePage.getByTestId('pmScanEditBtn').first().tap())
  await back()
  await back()
  await back()

  await app.selectTab('Puzzles')
  await record('a puzzle', () => app.visiblePage.getByTestId('scanAndBuildPuzzleBack').first().tap())
  await back()
  await app.selectTab('Feed')
  await record('a photo', () => app.visiblePage.getByTestId('mediafeed_photo_author_text').first().tap())
  await back()
  await app.selectTab('Profile')
  await record('the leaderboard', () =>
    app.visiblePage
      .getByRole('button', { name: /leaderboard/i })
      .first()
      .tap(),
  )

  for (const { name, shift, whiteFrameCount } of transitions)
    console.log(`    ${name}: shift ${shift.toFixed(3)}, white frames ${whiteFrameCount}`)
  const shift = Math.max(...transitions.map((transition) => transition.shift))
  const whiteFrameCount = transitions.reduce((sum, transition) => sum + transition.whiteFrameCount, 0)
  printResult('Largest layout shift', shift, 'of the screen', 'at most 0.01')
  printResult('White frames', whiteFrameCount, `in ${transitions.length} transitions`, 'none')
  expect(shift).toBeLessThanOrEqual(0.01)
  expect(whiteFrameCount).toBe(0)
})

interface Transition {
  readonly name: string
  /** The largest layout shift that the browser reported, including shifts right after the tap. */
  readonly shift: number
  readonly whiteFrameCount: number
}

/** Records the screen from the tap until everything has loaded. */
async function recordTransition(page: Page, name: string, tap: () => Promise<unknown>): Promise<Transition> {
  const devTools = await page.context().newCDPSession(page)
  const frames: { readonly time: number; readonly frame: Buffer }[] = []
  devTools.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
    frames.push({ time: metadata.timestamp ?? 0, frame: Buffer.from(data, 'base64') })
    devTools.send('Page.screencastFrameAck', { sessionId }).catch(() => undefined)
  })
  await page.evaluate(() => {
    const shifts: unknown[] = []
    const observer = new PerformanceObserver((list) => {
      for (const entry of list.getEntries() as unknown as readonly LayoutShift[])
        shifts.push([
          entry.value,
          entry.sources.map(({ node, previousRect: a, currentRect: b }) => {
            const name = node instanceof Element ? node.outerHTML.slice(0, 160) : String(node?.textContent)
            return `${name}: ${[a.x, a.y, a.width, a.height]} -> ${[b.x, b.y, b.width, b.height]}`
          }),
        ])
    })
    observer.observe({ type: 'layout-shift' })
    Object.assign(window, { shifts })
  })
  await devTools.send('Page.startScreencast', { format: 'png', maxWidth: 195, maxHeight: 422 })
  await tap()
  await page.waitForTimeout(3500)
  await devTools.send('Page.stopScreencast')
  await devTools.detach()
  const shifts = await page.evaluate(() => (window as unknown as { shifts: [number, string[]][] }).shifts)
  await mkdir(filmFolder, { recursive: true })
  let whiteFrameCount = 0
  // Frames may arrive out of order.
  frames.sort((first, second) => first.time - second.time)
  for (const [index, { frame }] of frames.entries()) {
    const isWhite = (await whiteShareOf(frame)) > 0.98
    if (isWhite) whiteFrameCount++
    if (process.env.FILM || isWhite) await writeFile(`${filmFolder}/${name}-${index}.png`, frame)
  }
  for (const [value, sources] of shifts) if (value > 0.01) console.log(name, value.toFixed(3), sources)
  return { name, shift: Math.max(0, ...shifts.map(([value]) => value)), whiteFrameCount }
}

interface LayoutShift {
  readonly value: number
  readonly sources: readonly {
    readonly node: Node | null
    readonly previousRect: DOMRect
    readonly currentRect: DOMRect
  }[]
}

/** Returns the share of white pixels above the tab bar, from 0 to 1. */
async function whiteShareOf(frame: Buffer): Promise<number> {
  const { data, info } = await sharp(frame)
    .removeAlpha()
    .greyscale()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const pixels = data.subarray(0, Math.round(info.height * 0.86) * info.width)
  return pixels.reduce((sum, pixel) => sum + (pixel > 250 ? 1 : 0), 0) / pixels.length
}
