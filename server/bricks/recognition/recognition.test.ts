import { readFileSync } from 'node:fs'
import sharp from 'sharp'
import { afterAll, expect, test, vi } from 'vitest'
import { overlap } from './find'
import { createRecogniser, UnreadablePhoto, type Box } from './index'

vi.setConfig({ testTimeout: 120_000 }) // a busy machine

const recogniser = createRecogniser({ workers: 2 })
afterAll(() => recogniser.close())

const sample = (file: string) => readFileSync(new URL(`../samples/${file}`, import.meta.url))
const photo = sample('01.jpg')
const truth = JSON.parse(sample('01.json').toString()) as {
  pieces: { part: string; box: Box }[]
}
const plain = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#c8c0b4' } })

test('finds and names the pieces of a photo, however it is turned', async () => {
  const found = await recogniser.recognise(photo)
  const named = truth.pieces.filter(({ part, box }) =>
    found.some((one) => overlap(one.box, box) > 0.5 && one.suggestions.some((named) => named.part === part)),
  )
  expect(named.length).toBeGreaterThan(truth.pieces.length * 0.7)
  expect(found.length).toBeLessThan(truth.pieces.length * 1.2)

  // A phone stores a turned photo with a note on how to turn it back.
  const onItsSide = await sharp(photo).rotate(-90).withMetadata({ orientation: 6 }).jpeg().toBuffer()
  const again = await recogniser.recognise(onItsSide)
  const same = found.filter(({ box }) => again.some((other) => overlap(other.box, box) > 0.7))
  expect(same.length).toBeGreaterThan(found.length * 0.8)
})

test('names what is in a box, also where it had found nothing', async () => {
  const [piece] = truth.pieces
  const named = await recogniser.recogniseBox(photo, piece!.box)
  expect(named.box.left).toBeCloseTo(piece!.box.left, 2)
  expect(named.suggestions.map(({ part }) => part)).toContain(piece!.part)
  const blank = await plain(600, 800).png().toBuffer()
  const guess = await recogniser.recogniseBox(blank, { left: 0.2, top: 0.2, right: 0.4, bottom: 0.3 })
  expect(guess.suggestions).toHaveLength(5)
})

test('sees nothing on an empty table, whatever its shape', async () => {
  for (const [width, height] of [
    [900, 1200],
    [3000, 12],
    [1, 1],
  ] as const)
    expect(await recogniser.recognise(await plain(width, height).jpeg().toBuffer())).toEqual([])
})

test('refuses what is no photo and goes on', async () => {
  const broken: Record<string, Buffer> = {
    empty: Buffer.alloc(0),
    text: Buffer.from('not a photo'),
    'cut off': photo.subarray(0, 20_000),
    drawing: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'),
    'far too large': await plain(9000, 9000).png().toBuffer(),
  }
  for (const [name, content] of Object.entries(broken))
    await expect(recogniser.recognise(content), name).rejects.toThrow(UnreadablePhoto)
  expect((await recogniser.recognise(photo)).length).toBeGreaterThan(0)
})

test('takes no more photos than it can look at while somebody waits', async () => {
  const small = createRecogniser({ workers: 1 })
  const photos = Array.from({ length: 20 }, () => small.recognise(Buffer.alloc(0)))
  const answers = await Promise.allSettled(photos)
  const refused = answers.filter(
    (answer) => answer.status === 'rejected' && !(answer.reason instanceof UnreadablePhoto),
  )
  expect(refused).toHaveLength(7)
  await small.close()
})
