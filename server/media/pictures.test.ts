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
const plain = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#c8c0b4' } })

test('refuses what is no photo, and whoever sends one at the same time loses nothing', async () => {
  const broken: Record<string, Buffer> = {
    empty: Buffer.alloc(0),
    text: Buffer.from('not a photo'),
    'cut off': photo.subarray(0, 20_000),
    drawing: createSvgBomb(),
    'a drawing that begins like a photo': Buffer.concat([Buffer.from('RIFF1234WEBPVP8 '), createSvgBomb()]),
    'far too large': await plain(9000, 9000).png().toBuffer(),
    'with texts that fill all memory': await createPngBomb(),
  }
  const sent = Object.entries(broken).flatMap(([name, content], i) => [
    expect(pictures.saveScanPhoto(content, { address: 'a', account: '' }), name).rejects.toThrow('no photo'),
    pictures.saveScanPhoto(photo, { address: i % 2 ? 'a' : 'b', account: 'honest' }),
  ])
  await Promise.all(sent)
  expect(readdirSync(join(folder, 'pictures/scans'))).toHaveLength(Object.keys(broken).length)
})

test('keeps photos as large as they may be, one after the other', async () => {
  const image = plain(6144, 8192).jpeg({ progressive: true, chromaSubsampling: '4:4:4' })
  const large = await image.toBuffer()
  for (let i = 0; i < 3; i++) expect((await pictures.saveScanPhoto(large)).height).toBe(3200)
})

test('keeps photos upright: a phone stores a turned one with a note on how to turn it back', async () => {
  const onItsSide = await sharp(photo).rotate(-90).withMetadata({ orientation: 6 }).jpeg().toBuffer()
  const { path } = await pictures.saveScanPhoto(onItsSide)
  const coloursOf = (content: Buffer) => sharp(content).resize(3, 4, { fit: 'fill' }).raw().toBuffer()
  const [kept, own] = [await coloursOf(await pictures.readPhoto(path)), await coloursOf(photo)]
  kept.forEach((colour, i) => expect(Math.abs(colour - own[i]!)).toBeLessThan(4))
})

test('resizes a picture without waiting for all those that another client requests', async () => {
  const names = readdirSync(new URL('../pictures/ideas/', import.meta.url)).slice(0, 60)
  let made = 0
  const flood = names.map((name) =>
    pictures.read(`ideas/${name}`, 300, { address: 'a', account: '' }).then(() => made++),
  )
  const last = `ideas/${names.at(-1)!}`
  expect(await pictures.read(last, 300, { address: 'b', account: '' })).toBeDefined()
  expect(made).toBeLessThan(12)
  await Promise.all(flood)
})
