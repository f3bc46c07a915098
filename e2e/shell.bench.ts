/*
 * Measures how quickly the app starts, changes tabs and scrolls, prints each result beside its
 * target, and fails when a target is missed. Start times are taken inside the page with
 * performance marks, so the delay of Playwright's own polling doesn't count. Noise from the
 * machine is reduced by repeating: a median or a minimum counts, and responsiveness is judged
 * relative to a bare React page built and served here.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import { build } from 'vite'
import { expect, onboardedKeys, test } from './app'
import {
  median,
  printResult,
  scroll,
  percentOfFramesWithin,
  throttleCpu,
  throttleNetwork,
  recordFrames,
} from './measure'

test('the first screen needs little JavaScript', async ({ app, page }) => {
  const sizes = new Map<string, Promise<number>>()
  // Must be registered before the app opens, or the first scripts would be missed. The map stores
  // promises, so that reading one script doesn't hold up the others.
  page.on('response', (response) => {
    if (response.request().resourceType() === 'script')
      sizes.set(
        response.url(),
        response.body().then(
          (script) => gzipSync(script, { level: 9 }).length,
          // The script was still loading when the test ended.
          () => 0,
        ),
      )
  })
  await app.open()
  // Scripts requested after the first screen has appeared belong to other screens.
  const needed = await page.evaluate(() => {
    // This mark and the start times of resources count from the same origin, the start of the
    // navigation, so they can be compared directly.
    const { startTime } = performance.getEntriesByName('first screen')[0]!
    return performance
      .getEntriesByType('resource')
      .filter((resource) => resource.startTime < startTime)
      .map(({ name }) => name)
  })
  // The list also holds styles, pictures and other resources. They aren't in the map and count as
  // 0.
  const bytes = await Promise.all(needed.map((address) => sizes.get(address) ?? 0))
  const kilobytes = bytes.reduce((sum, scriptBytes) => sum + scriptBytes, 0) / 1000
  printResult('JavaScript for the first screen', kilobytes, 'kB gzipped', 'at most 130')
  expect(kilobytes).toBeLessThanOrEqual(130)
})

test('the first screen soon responds to taps', async ({ browser, baseURL }) => {
  test.slow()
  const bare = await serveBarePage()
  // The order of the keys matters, because the medians are later taken apart by position.
  const times = { first: [], firstBare: [], app: [], bare: [] } as Record<string, number[]>
  for (let round = 0; round < 9; round++) {
    // Both pages are measured in every round, so a slow phase of the machine affects both sides of
    // the ratio.
    for (const [firstKey, repeatKey, address] of [
      ['first', 'app', baseURL!],
      ['firstBare', 'bare', bare.address],
    ] as const) {
      // A new context has empty storage and an empty cache, so the first start is that of a new
      // user.
      const context = await browser.newContext()
      const page = await context.newPage()
      await tapUntilResponse(page)
      times[firstKey]!.push(await measureTimeToInteractive(page, address))
      // The next starts are those of a returning user, who doesn't see the first run again.
      await page.evaluate((keys) => keys.forEach((key) => localStorage.setItem(key, 'true')), onboardedKeys)
      let duration = 0
      // Only the fourth start counts, because browsers cache compiled code only after they have loaded a script
      // repeatedly.
      for (let start = 2; start <= 4; start++) {
        await page.waitForTimeout(1500)
        // Deletes the history state, from which the app would reopen the last visible page.
        await page.evaluate(() => history.replaceState(null, ''))
        duration = await measureTimeToInteractive(page, address)
      }
      times[repeatKey]!.push(duration)
      await context.close()
    }
  }
  bare.close()
  const [firstApp, firstBare, repeatApp, repeatBare] = Object.values(times).map(median) as number[]
  // If the app takes 300 ms and the bare page 200 ms, the ratio is 1.5 and passes. This makes the
  // limit depend less on the speed of the machine.
  const ratio = repeatApp! / repeatBare!
  const unit = 'times a bare React page'
  printResult(
    `Until the first screen responds to taps (${repeatApp!.toFixed(0)} ms)`,
    ratio,
    unit,
    'at most 2',
  )
  printResult(
    `The same for a new user, with creating the account and the first run (${firstApp!.toFixed(0)} ms)`,
    firstApp! / firstBare!,
    unit,
    'for comparison',
  )
  expect(ratio).toBeLessThanOrEqual(2)
})

test('a new user soon sees text and a picture over a mobile network', async ({ browser, baseURL }) => {
  test.slow()
  const [textTimesMs, pictureTimesMs]: [number[], number[]] = [[], []]
  for (let round = 0; round < 7; round++) {
    const context = await browser.newContext({ serviceWorkers: 'block' })
    const page = await context.newPage()
    await throttleCpu(page, 4)
    await throttleNetwork(page)
    await page.addInitScript(() => {
      const isVisible = (name: string) => {
        const splash = document.getElementById('splash')
        const element = document.querySelector(`[data-testid=firstRun] ${name}`)
        // The splash screen counts as covering the page only while it is fully opaque. Once it
        // starts to fade, at an opacity of 0.98 for example, the content behind it counts as
        // visible.
        if (!element || (splash && getComputedStyle(splash).opacity === '1')) return false
        // A heading has no `complete` property, and undefined passes the comparison. Only a
        // picture that is still loading is held back.
        return (
          element.checkVisibility({ opacityProperty: true }) &&
          (element as HTMLImageElement).complete !== false
        )
      }
      const check = () => {
        // The text is marked again in every frame until the picture appears. The reader below
        // takes entry 0, which is the earliest mark.
        if (isVisible('h1')) performance.mark('text')
        if (isVisible('img')) performance.mark('picture')
        else requestAnimationFrame(check)
      }
      requestAnimationFrame(check)
    })
    // Returns as soon as the response arrives, without waiting for the slow load to finish.
    await page.goto(baseURL!, { waitUntil: 'commit' })
    const marks = await page.waitForFunction(
      () =>
        performance.getEntriesByName('picture').length &&
        ['text', 'picture'].map((name) => performance.getEntriesByName(name)[0]!.startTime),
    )
    const times = (await marks.jsonValue()) as [number, number]
    textTimesMs.push(times[0])
    pictureTimesMs.push(times[1])
    await context.close()
  }
  // The shortest time counts, because other work of the machine can only add to it.
  printResult('Until a new user sees text, over slow 4G', Math.min(...textTimesMs), 'ms', 'at most 2000')
  printResult('The same for the first picture', Math.min(...pictureTimesMs), 'ms', 'at most 2500')
  expect(Math.min(...textTimesMs)).toBeLessThanOrEqual(2000)
  expect(Math.min(...pictureTimesMs)).toBeLessThanOrEqual(2500)
})

test('tabs change without a pause on a slow phone', async ({ app, page }) => {
  test.slow()
  await app.open()
  // Opens each tab once, because its code is loaded only then.
  const names = ['Ideas', 'Puzzles', 'Feed', 'Profile', 'Workshop'] as const
  for (const name of names) await app.selectTab(name)
  // Measured beforehand, so that looking up the tabs doesn't add work to the recording.
  const tabBoxes = await Promise.all(names.map((name) => app.tab(name).boundingBox()))
  await throttleCpu(page, 4)
  const longestTasksMs: number[] = []
  // Other work of the machine sometimes makes a task longer, so the median of several rounds counts.
  for (let round = 0; round < 5; round++) {
    const frameTiming = await recordFrames(page, async () => {
      // The order ends with Workshop and starts again with Ideas, so every tap really changes the
      // tab, also between rounds.
      for (const { x, y, width, height } of tabBoxes.map((tabBox) => tabBox!)) {
        await page.touchscreen.tap(x + width / 2, y + height / 2)
        await page.waitForTimeout(600)
      }
    })
    longestTasksMs.push(frameTiming.longestTaskMs)
  }
  // Of 40, 42, 45, 48 and 90 ms, the median is 45, so a single disturbed round doesn't fail the
  // test.
  const medianMs = median(longestTasksMs)
  printResult(
    'Longest task while tabs change, at a quarter of the speed',
    medianMs,
    'ms, median of 5',
    'at most 50',
  )
  expect(medianMs).toBeLessThanOrEqual(50)
})

test('a long list scrolls smoothly', async ({ app, page }) => {
  await app.open('/dev/showcase?section=Lists')
  await expect(app.heading('Lists')).toBeVisible()
  const frameTiming = await recordFrames(page, () => scroll(page, 12))
  // At 60 frames per second a frame takes about 16.7 ms, so 20 ms leaves some tolerance but no
  // room for a skipped frame.
  const percent = percentOfFramesWithin(frameTiming, 20)
  printResult('Frames under 20 ms while 3,000 rows scroll', percent, '%', 'at least 95')
  expect(percent).toBeGreaterThanOrEqual(95)
})

/** Taps the last tab in every frame until it is selected. */
async function tapUntilResponse(page: Page): Promise<void> {
  // Has to be installed before the page is opened, and then runs again on each later start. Clicks
  // have no effect until the page handles them, so the first one that selects the tab shows when
  // the page became responsive.
  await page.addInitScript(() => {
    const check = () => {
      const buttons = document.querySelectorAll<HTMLElement>('nav button')
      const button = buttons[buttons.length - 1]
      button?.click()
      if (button?.ariaCurrent === 'page') performance.mark('tab selected')
      else requestAnimationFrame(check)
    }
    requestAnimationFrame(check)
  })
}

async function measureTimeToInteractive(page: Page, address: string): Promise<number> {
  await page.goto(address)
  // The value is undefined until the mark exists, which keeps the wait going. The result is the
  // time of the mark, not the time when the wait noticed it.
  const selectedAt = await page.waitForFunction(
    () => performance.getEntriesByName('tab selected')[0]?.startTime,
  )
  return (await selectedAt.jsonValue())!
}

/** Serves the smallest possible React page, with one button, for comparison. */
async function serveBarePage() {
  const page = 'bare.tsx'
  const code = `
    import { useState } from 'react'
    import { createRoot } from 'react-dom/client'
    function Page() {
      const [isOn, setOn] = useState(false)
      return <nav><button aria-current={isOn ? 'page' : undefined} onClick={() => setOn(true)}>Tap</button></nav>
    }
    createRoot(document.getElementById('root')!).render(<Page />)
  `
  // Builds in memory, and ignores the app's Vite configuration so that none of its plugins affect
  // the comparison.
  const built = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [
      {
        name: 'bare-page',
        // Gives the virtual module a path in this folder, from which its React imports are
        // resolved. The `load` hook supplies the code, so no such file has to exist.
        resolveId: (id) => (id === page ? `${import.meta.dirname}/${page}` : undefined),
        load: (id) => (id.endsWith(page) ? code : undefined),
      },
    ],
    build: { write: false, rollupOptions: { input: page } },
  })
  // Depending on its options, `build` can also return a list or a watcher. The check narrows the
  // type to a single result.
  if (!('output' in built)) throw new Error('The bare page was not built')
  const script = built.output[0].code
  const server = createServer((request, response) => {
    const isScript = request.url === '/bare.js'
    response.setHeader('Content-Type', isScript ? 'text/javascript' : 'text/html')
    response.end(
      isScript
        ? script
        : '<!doctype html><div id="root"></div><script type="module" src="/bare.js"></script>',
    )
  })
  // Port 0 lets the system choose a free one. The number is known only once the server listens, so
  // this has to finish before the address is read.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => server.close(),
  }
}
