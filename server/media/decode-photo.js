// Opens what strangers send, and may end of it: see `PhotoDecoders`. Plain JavaScript starts in no time.
import { handleRequests, killSelf } from '../worker-process-child.js'
import { readFile } from 'node:fs/promises'
import sharp from 'sharp'

/** In bytes. Some small files fill all memory; an honest one of 50 megapixels takes 450 MB. */
const maxMemoryBytes = 550_000_000
const maxIdleMemoryBytes = 130_000_000
/** Phones that are sold with 50 megapixels have up to 6144 × 8192. */
const maxPixels = 51_000_000
const maxSide = 3200

// Nothing else is a photo: to draw some lines may take hours.
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({ operation: ['VipsForeignLoadJpeg', 'VipsForeignLoadPng', 'VipsForeignLoadWebp'] })
sharp.cache(false)

/** Upright and without what the camera wrote into it; undefined when it is no photo. */
async function decode(file) {
  const photo = await readFile(file)
  const watching = setInterval(() => process.memoryUsage.rss() > maxMemoryBytes && killSelf(), 20)
  try {
    return await sharp(photo, { limitInputPixels: maxPixels, failOn: 'error' })
      .rotate()
      .resize({ width: maxSide, height: maxSide, fit: 'inside', withoutEnlargement: true })
      .jpeg({ quality: 88 })
      .toBuffer({ resolveWithObject: true })
  } catch {
    return undefined
  } finally {
    clearInterval(watching)
  }
}

handleRequests(decode, maxIdleMemoryBytes)
