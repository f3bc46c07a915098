// Child process in which `PhotoDecoders` decodes uploaded photos. It is plain JavaScript, because that starts
// faster than TypeScript.
import { handleRequests, killSelf } from '../worker-process-child.js'
import { readFile } from 'node:fs/promises'
import sharp from 'sharp'

/**
 * Above this, the process ends itself, because some small malicious files would fill the whole memory. A
 * normal photo of 50 megapixels takes 450 MB.
 */
const maxMemoryBytes = 550_000_000
const maxIdleMemoryBytes = 130_000_000
/** Phones with 50 megapixels take photos of up to 6144 × 8192. */
const maxPixels = 51_000_000
const maxSide = 3200

// Allows only photo formats. Rendering a small SVG file may take hours.
sharp.block({ operation: ['VipsForeignLoad'] })
sharp.unblock({ operation: ['VipsForeignLoadJpeg', 'VipsForeignLoadPng', 'VipsForeignLoadWebp'] })
sharp.cache(false)

/** Returns the photo upright and without its metadata, or undefined if the file is not a photo. */
async function decode(file) {
  const photo = await readFile(file)
  const memoryCheck = setInterval(() => process.memoryUsage.rss() > maxMemoryBytes && killSelf(), 20)
  try {
    return await sharp(photo, { limitInputPixels: maxPixels, failOn: 'error' })
      .rotate()
      // Otherwise, transparent pictures would get a black background.
      .flatten({ background: '#fff' })
      .resize({ width: maxSide, height: maxSide, fit: 'inside', withoutEnlargement: true })
      .jpeg({ quality: 88 })
      .toBuffer({ resolveWithObject: true })
  } catch {
    return undefined
  } finally {
    clearInterval(memoryCheck)
  }
}

handleRequests(decode, maxIdleMemoryBytes)
