// Opens what strangers send, and may end of it: see `Openers`. Plain JavaScript starts in no time.
import { answer, end } from '../aside-process.js'
import { readFile } from 'node:fs/promises'
import sharp from 'sharp'

/** In bytes. Some small files fill all memory; an honest one of 50 megapixels takes 450 MB. */
const mostMemory = 550_000_000
const mostLeftOver = 130_000_000
/** Phones that are sold with 50 megapixels have up to 6144 × 8192. */
const mostPixels = 51_000_000
const longestSide = 3200

// Nothing else is a photo: to draw some lines may take hours.
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({ operation: ['VipsForeignLoadJpeg', 'VipsForeignLoadPng', 'VipsForeignLoadWebp'] })
sharp.cache(false)

/** Upright and without what the camera wrote into it; undefined when it is no photo. */
async function open(file) {
  const photo = await readFile(file)
  const watching = setInterval(() => process.memoryUsage.rss() > mostMemory && end(), 20)
  try {
    return await sharp(photo, { limitInputPixels: mostPixels, failOn: 'error' })
      .rotate()
      .resize({ width: longestSide, height: longestSide, fit: 'inside', withoutEnlargement: true })
      .jpeg({ quality: 88 })
      .toBuffer({ resolveWithObject: true })
  } catch {
    return undefined
  } finally {
    clearInterval(watching)
  }
}

answer(open, mostLeftOver)
