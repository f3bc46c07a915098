import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gzipSync } from 'node:zlib'
import type { Page } from '@playwright/test'
import { build } from 'vite'
import { expect, test } from './app'
import { median, report, scroll, shareWithin, slowDown, watchMotion } from './measure'

test('the first screen loads little', async ({ app, page }) => {
  const scripts: Promise<Buffer>[] = []
  page.on('response', (response) => {
    if (response.request().resourceType() === 'script') scripts.push(response.body())
  })
  await app.open()
  const sizes = (await Promise.all(scripts)).map((script) => gzipSync(script, { level: 9 }).length / 1000)
  const size = sizes.reduce((sum, one) => sum + one, 0)
  report('JavaScript for the first screen', size, 'kB gzipped', 'at most 130')
  expect(size).toBeLessThanOrEqual(130)
})

test('the first screen answers taps soon', async ({ browser, baseURL }) => {
  const bare = await serveBarePage()
  const times = { app: [] as number[], bare: [] as number[] }
  for (let round = 0; round < 9; round++) {
    for (const [name, address] of [
      ['app', baseURL!],
      ['bare', bare.address],
    ] as const) {
      const context = await browser.newContext({ serviceWorkers: 'block' })
      const page = await context.newPage()
      times[name].push(await timeToFirstAnswer(page, address))
      await context.close()
    }
  }
  bare.close()
  const ratio = median(times.app) / median(times.bare)
  report(
    `Until the first screen answers taps (${median(times.app).toFixed(0)} ms)`,
    ratio,
    'times a bare React page',
    'at most 2',
  )
  expect(ratio).toBeLessThanOrEqual(2)
})

test('tabs change without a pause on a slow phone', async ({ app, page }) => {
  await app.open()
  // The code of each tab comes once.
  const names = ['Ideas', 'Puzzles', 'Feed', 'Profile', 'Workshop'] as const
  for (const name of names) await app.selectTab(name)
  await slowDown(page, 4)
  const motion = await watchMotion(page, async () => {
    for (const name of names) {
      await app.selectTab(name)
      await page.waitForTimeout(400)
    }
  })
  report('Longest task while tabs change, at a quarter of the speed', motion.longestTask, 'ms', 'at most 50')
  expect(motion.longestTask).toBeLessThanOrEqual(50)
})

test('a long list scrolls evenly', async ({ app, page }) => {
  await app.open('/dev/showcase?section=Lists')
  await expect(app.heading('Lists')).toBeVisible()
  const motion = await watchMotion(page, () => scroll(page, 12))
  const share = shareWithin(motion, 20)
  report('Frames under 20 ms while 3,000 rows scroll', share, '%', 'at least 95')
  expect(share).toBeGreaterThanOrEqual(95)
})

/** Taps the page in every frame, from its very first, until something changes. */
async function timeToFirstAnswer(page: Page, address: string): Promise<number> {
  await page.addInitScript(() => {
    const look = () => {
      const buttons = document.querySelectorAll<HTMLElement>('nav button')
      const button = buttons[buttons.length - 1]
      button?.click()
      if (button?.ariaCurrent === 'page') Object.assign(window, { answered: performance.now() })
      else requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
  await page.goto(address)
  const answered = await page.waitForFunction(() => (window as { answered?: number }).answered)
  return (await answered.jsonValue())!
}

/** The least that React can do: one button that takes a tap. */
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
  const built = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [
      {
        name: 'bare-page',
        resolveId: (id) => (id === page ? `${import.meta.dirname}/${page}` : undefined),
        load: (id) => (id.endsWith(page) ? code : undefined),
      },
    ],
    build: { write: false, rollupOptions: { input: page } },
  })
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
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => server.close(),
  }
}
