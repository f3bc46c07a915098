export const mostPixels = 50_000_000
/** An ordinary file has a dozen, and each takes as long as a whole photo. */
const mostScans = 100

/**
 * Whether these are the first bytes of a JPEG, PNG or WebP file. Nothing else may be opened: a drawing of some lines can
 * keep a thread busy for hours. So can a JPEG file that draws its picture again and again.
 */
export function isPhoto(photo: Uint8Array): boolean {
  const content = Buffer.from(photo.buffer, photo.byteOffset, photo.length)
  const start = content.toString('latin1', 0, 16)
  if (start.startsWith('\x89PNG') || (start.startsWith('RIFF') && start.startsWith('WEBPVP8', 8))) return true
  let scans = 0
  for (let at = content.indexOf('ffda', 0, 'hex'); at >= 0; at = content.indexOf('ffda', at + 2, 'hex'))
    scans++
  return start.startsWith('\xff\xd8\xff') && scans <= mostScans
}
