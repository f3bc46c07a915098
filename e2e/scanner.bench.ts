import { fileURLToPath } from 'node:url'
import type { Request } from '@playwright/test'
import sharp from 'sharp'
import { createServer } from 'vite'
import { expect, test } from './app'
import { cameraOver, photoOf } from './camera'
import { median, measureHeapBytes, printResult, throttleCpu, recordFrames } from './measure'

test.use({ ...cameraOver('03'), serviceWorkers: 'block' })
test.beforeEach(({ page }) => page.addInitScript(() => localStorage.setItem('scanFirstLaunchKey', 'true')))

/** In milliseconds, from the server's answer to the first part. */
const wayOfFrame = 4_800

test('a photo of 12 megapixels is soon ready to be sent', async ({ page }) => {
  const photo = await sharp(photoOf('04')).resize(3024, 4032).jpeg({ quality: 92 }).toBuffer()
  // The app's own code for it, on a page without the app.
  const code = await createServer({
    configFile: false,
    root: fileURLToPath(new URL('..', import.meta.url)),
    logLevel: 'error',
    appType: 'custom',
    server: { port: 0, hmr: false },
    plugins: [
      {
        name: 'photo',
        configureServer: ({ middlewares }) => {
          middlewares.use('/photo.jpg', (_request, response) => void response.end(photo))
          middlewares.use('/page', (_request, response) => void response.end('<!doctype html>'))
        },
      },
    ],
  })
  await code.listen()
  await page.goto(`${code.resolvedUrls!.local[0]!}page`)
  const times = await page.evaluate(async () => {
    const file = await (await fetch('/photo.jpg')).blob()
    const source = '/src/platform/photo.ts'
    const { preparePhoto, scanPhoto } = (await import(source)) as typeof import('../src/platform/photo')
    const ways = {
      prepared: () => preparePhoto(file, scanPhoto, { width: 1125, show: (picture) => picture.close() }),
      bare: async () => {
        const picture = await createImageBitmap(file)
        const canvas = new OffscreenCanvas(picture.width, picture.height)
        canvas.getContext('2d')!.drawImage(picture, 0, 0)
        return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 })
      },
    }
    const taken = { prepared: [] as number[], bare: [] as number[] }
    for (let round = 0; round < 8; round++) {
      for (const way of ['prepared', 'bare'] as const) {
        const start = performance.now()
        await ways[way]()
        // The first round loads and warms up.
        if (round > 0) taken[way].push(performance.now() - start)
      }
    }
    return taken
  })
  await code.close()
  const ratio = median(times.prepared) / median(times.bare)
  const what = `Preparing a photo of 12 megapixels (${median(times.prepared).toFixed(0)} ms)`
  printResult(what, ratio, 'times a bare decode and encode', 'at most 1.3')
  expect(ratio).toBeLessThanOrEqual(1.3)
})

test('the first part shows soon after the shutter', async ({ app, page }) => {
  await app.openScanner()
  let recognising = 0
  page.on('requestfinished', (request) => {
    if (isScan(request)) recognising = request.timing().responseEnd
  })
  const shutter = page.getByRole('button', { name: 'Take photo' })
  await expect(shutter).toBeEnabled()
  const start = Date.now()
  await shutter.tap()
  await page.getByText('Analyzing').waitFor({ timeout: 30_000 })
  const beyond = (Date.now() - start - recognising - wayOfFrame) / 1000
  const what = `From the shutter to the first part, beyond recognising (${(recognising / 1000).toFixed(1)} s)`
  printResult(`${what} and the frame's way (4.8 s)`, beyond, 's', 'at most 1')
  expect(beyond).toBeLessThanOrEqual(1)
})

test('500 parts light up evenly on a slow phone', async ({ app, page }) => {
  await page.route('**/graphql', (route) =>
    isScan(route.request())
      ? route.fulfill({ json: { data: { save_scan_draft: pileOf(500) } } })
      : route.fallback(),
  )
  await app.openScanner()
  await page.getByRole('button', { name: 'Take photo' }).tap()
  await page.locator('[data-frame=past]').waitFor({ timeout: 30_000 })
  await throttleCpu(page, 4)
  const motion = await recordFrames(page, () =>
    page.getByTestId('partsCount').getByText('500', { exact: true }).waitFor({ timeout: 30_000 }),
  )
  await throttleCpu(page, 1)
  const rate =
    (1000 * motion.frameTimesMs.length) / motion.frameTimesMs.reduce((sum, frame) => sum + frame, 0)
  printResult(
    'Longest task while 500 parts light up, at a quarter of the speed',
    motion.longestTaskMs,
    'ms',
    'at most 50',
  )
  printResult('Frames while they do', rate, 'a second', 'at least 50')
  expect(motion.longestTaskMs).toBeLessThanOrEqual(50)
  expect(rate).toBeGreaterThanOrEqual(50)
})

test('the scanner leaves nothing behind', async ({ app, page }) => {
  test.slow()
  await app.open()
  await app.selectTab('Workshop')
  let third = 0
  for (let time = 1; time <= 30; time++) {
    await app.tapRow('Scan for a quick play')
    await expect(page.getByRole('button', { name: 'Take photo' })).toBeEnabled()
    await app.visiblePage.getByRole('button', { name: 'Close' }).tap()
    await expect(page.getByTestId('scannerScreen')).toHaveCount(0)
    if (time === 3) third = await measureHeapBytes(page)
  }
  const growth = ((await measureHeapBytes(page)) / third - 1) * 100
  printResult('Memory after the scanner was opened 30 times, beyond that after 3', growth, '%', 'at most 10')
  expect(growth).toBeLessThanOrEqual(10)
})

/** Row by row, 25 in each. */
function pileOf(count: number) {
  const parts = Array.from({ length: count }, (_, index) => {
    const left = (index % 25) / 25
    const top = Math.floor(index / 25) / 20
    return {
      part_id: `${index}`,
      part_num: '3001',
      bbox: { left, top, right: left + 0.035, bottom: top + 0.045 },
    }
  })
  return { scan: { scan_id: 'pile' }, parts }
}

/** The only request here that carries a photo, which keeps its body from being read as JSON. */
function isScan(request: Request): boolean {
  return request.headers()['content-type']?.startsWith('multipart/') ?? false
}
