import { fileURLToPath } from 'node:url'
import type { Request } from '@playwright/test'
import sharp from 'sharp'
import { createServer } from 'vite'
import { expect, test } from './app'
import { cameraOver, photoPath } from './camera'
import { median, measureHeapBytes, printResult, throttleCpu, recordFrames } from './measure'

test.use({ ...cameraOver('03'), serviceWorkers: 'block' })
test.beforeEach(({ app }) => app.setStorageFlags('scanFirstLaunchKey'))

/** Duration of the scanner's animation between the server's response and the first revealed brick. */
const frameAnimationMs = 4_800

test('a photo of 12 megapixels is soon ready for upload', async ({ page }) => {
  const photo = await sharp(photoPath('04')).resize(3024, 4032).jpeg({ quality: 92 }).toBuffer()
  // Serves the app's own code for preparing photos, on a page without the app.
  const devServer = await createServer({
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
  await devServer.listen()
  await page.goto(`${devServer.resolvedUrls!.local[0]!}page`)
  const durations = await page.evaluate(async () => {
    const file = await (await fetch('/photo.jpg')).blob()
    const source = '/src/platform/photo.ts'
    const { preparePhoto, scanPhotoOptions } = (await import(
      source
    )) as typeof import('../src/platform/photo')
    const methods = {
      prepared: () =>
        preparePhoto(file, scanPhotoOptions, { width: 1125, show: (picture) => picture.close() }),
      bare: async () => {
        const picture = await createImageBitmap(file)
        const canvas = new OffscreenCanvas(picture.width, picture.height)
        canvas.getContext('2d')!.drawImage(picture, 0, 0)
        return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 })
      },
    }
    const durationsMs = { prepared: [] as number[], bare: [] as number[] }
    for (let round = 0; round < 8; round++) {
      for (const method of ['prepared', 'bare'] as const) {
        const start = performance.now()
        await methods[method]()
        // The first round only loads the code and warms it up.
        if (round > 0) durationsMs[method].push(performance.now() - start)
      }
    }
    return durationsMs
  })
  await devServer.close()
  const ratio = median(durations.prepared) / median(durations.bare)
  const label = `Preparing a photo of 12 megapixels (${median(durations.prepared).toFixed(0)} ms)`
  printResult(label, ratio, 'times a bare decode and encode', 'at most 1.3')
  expect(ratio).toBeLessThanOrEqual(1.3)
})

test('the first part shows soon after the shutter', async ({ app, page }) => {
  await app.openScanner()
  let recognitionMs = 0
  page.on('requestfinished', (request) => {
    if (isScan(request)) recognitionMs = request.timing().responseEnd
  })
  const shutter = page.getByRole('button', { name: 'Take photo' })
  await expect(shutter).toBeEnabled()
  const start = Date.now()
  await shutter.tap()
  await page.getByText('Analyzing').waitFor({ timeout: 30_000 })
  const overheadSeconds = (Date.now() - start - recognitionMs - frameAnimationMs) / 1000
  const label = `From the shutter to the first part, without the recognition (${(recognitionMs / 1000).toFixed(1)} s)`
  printResult(`${label} and the animation of the frame (4.8 s)`, overheadSeconds, 's', 'at most 1')
  expect(overheadSeconds).toBeLessThanOrEqual(1)
})

test('500 parts light up smoothly on a slow phone', async ({ app, page }) => {
  await app.mockOperation('SaveScanDraft', (route) =>
    route.fulfill({ json: { data: { save_scan_draft: pileOf(500) } } }),
  )
  await app.openScanner()
  await page.getByRole('button', { name: 'Take photo' }).tap()
  await page.locator('[data-frame=past]').waitFor({ timeout: 30_000 })
  await throttleCpu(page, 4)
  const frameTiming = await recordFrames(page, () =>
    page.getByTestId('partsCount').getByText('500', { exact: true }).waitFor({ timeout: 30_000 }),
  )
  await throttleCpu(page, 1)
  const framesPerSecond =
    (1000 * frameTiming.frameTimesMs.length) / frameTiming.frameTimesMs.reduce((sum, frame) => sum + frame, 0)
  printResult(
    'Longest task while 500 parts light up, at a quarter of the speed',
    frameTiming.longestTaskMs,
    'ms',
    'at most 50',
  )
  printResult('Frames while 500 parts light up', framesPerSecond, 'a second', 'at least 50')
  expect(frameTiming.longestTaskMs).toBeLessThanOrEqual(50)
  expect(framesPerSecond).toBeGreaterThanOrEqual(50)
})

test('the scanner frees its memory when it is closed', async ({ app, page }) => {
  test.slow()
  await app.open()
  await app.selectTab('Workshop')
  let earlierBytes = 0
  for (let time = 1; time <= 30; time++) {
    await app.tapButton('Scan for a quick play')
    await expect(page.getByRole('button', { name: 'Take photo' })).toBeEnabled()
    await app.visiblePage.getByRole('button', { name: 'Close' }).tap()
    await expect(page.getByTestId('scannerScreen')).toHaveCount(0)
    // By then, the app has also loaded the code of all other pages, which it does after ten seconds.
    if (time === 15) earlierBytes = await measureHeapBytes(page)
  }
  const growth = ((await measureHeapBytes(page)) / earlierBytes - 1) * 100
  printResult(
    'Growth of the memory from the 15th to the 30th opening of the scanner',
    growth,
    '%',
    'at most 5',
  )
  expect(growth).toBeLessThanOrEqual(5)
})

/** Creates a response with `count` bricks, in rows of 25. */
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

/** Whether the request uploads a photo. Its body can't be read as JSON. */
function isScan(request: Request): boolean {
  return request.headers()['content-type']?.startsWith('multipart/') ?? false
}
