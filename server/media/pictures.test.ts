import { mkdtempSync, readFileSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { createSvgBomb, createPngBomb } from '../testing/test-server'
import { Pictures } from './pictures'

const folder = mkdtempSync(join(tmpdir(), 'pictures-test-'))
const pictures = new Pictures(folder)
afterAll(async () => {
  await pictures.decoders.close()
  rmSync(folder, { recursive: true })
})

const photo = readFileSync(new URL('../bricks/samples/01.jpg', import.meta.url))
const createImage = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#c8c0b4' } })

test('rejects files that are not photos, and still accepts photos that are sent at the same time', async () => {
  const invalidFiles: Record<string, Buffer> = {
    empty: Buffer.alloc(0),
    text: Buffer.from('not a photo'),
    'cut off': photo.subarray(0, 20_000),
    'SVG drawing': createSvgBomb(),
    'SVG drawing that begins like a photo': Buffer.concat([Buffer.from('RIFF1234WEBPVP8 '), createSvgBomb()]),
    'far too large': await createImage(9000, 9000).png().toBuffer(),
    'with text that would fill the memory': await createPngBomb(),
  }
  const uploads = Object.entries(invalidFiles).flatMap(([name, content], i) => [
    expect(pictures.saveScanPhoto(content, { address: 'a', account: '' }), name).rejects.toThrow(
      'not a photo',
    ),
    pictures.saveScanPhoto(photo, { address: i % 2 ? 'a' : 'b', account: 'honest' }),
  ])
  await Promise.all(uploads)
  expect(readdirSync(join(folder, 'pictures/scans'))).toHaveLength(Object.keys(invalidFiles).length)
})

test('accepts several photos of the maximum size in a row', async () => {
  const image = createImage(6144, 8192).jpeg({ progressive: true, chromaSubsampling: '4:4:4' })
  const large = await image.toBuffer()
  for (let i = 0; i < 3; i++) expect((await pictures.saveScanPhoto(large)).height).toBe(3200)
})

test('saves photos upright, even if the phone has only noted their rotation', async () => {
  const rotated = await sharp(photo).rotate(-90).withMetadata({ orientation: 6 }).jpeg().toBuffer()
  const { path } = await pictures.saveScanPhoto(rotated)
  const coloursOf = (content: Buffer) => sharp(content).resize(3, 4, { fit: 'fill' }).raw().toBuffer()
  const [saved, original] = [await coloursOf(await pictures.readPhoto(path)), await coloursOf(photo)]
  saved.forEach((colour, i) => expect(Math.abs(colour - original[i]!)).toBeLessThan(4))
})

test('gives transparent pictures a white background', async () => {
  const background = { r: 0, g: 0, b: 0, alpha: 0 }
  const transparent = sharp({ create: { width: 20, height: 20, channels: 4, background } }).png()
  const { path } = await pictures.saveScanPhoto(await transparent.toBuffer())
  const pixels = await sharp(await pictures.readPhoto(path))
    .raw()
    .toBuffer()
  expect(Math.min(...pixels)).toBeGreaterThan(250)
})

test('resizes a picture without waiting for all those that another client requests', async () => {
  const names = readdirSync(new URL('../pictures/ideas/', import.meta.url)).slice(0, 60)
  let finishedCount = 0
  const manyRequests = names.map((name) =>
    pictures.read(`ideas/${name}`, 300, { address: 'a', account: '' }).then(() => finishedCount++),
  )
  const lastPath = `ideas/${names.at(-1)!}`
  expect(await pictures.read(lastPath, 300, { address: 'b', account: '' })).toBeDefined()
  expect(finishedCount).toBeLessThan(12)
  await Promise.all(manyRequests)
})

test('measures a picture without waiting for all those of a long list', async () => {
  // The server has measured the first 60 for the previous test.
  const names = readdirSync(new URL('../pictures/ideas/', import.meta.url)).slice(60)
  let measuredCount = 0
  const list = names.map(async (name) => {
    await pictures.getSizedPicture('', `ideas/${name}`, 300)
    measuredCount++
  })
  await pictures.getSizedPicture('', 'parts/3001.webp', 300)
  expect(measuredCount).toBeLessThan(12)
  await Promise.all(list)
})
