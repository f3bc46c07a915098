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

/** A PNG without its texts: packed, some of a megabyte fill all memory. */
export function withoutTexts(photo: Uint8Array): Uint8Array {
  const content = Buffer.from(photo.buffer, photo.byteOffset, photo.length)
  if (content.toString('latin1', 0, 4) !== '\x89PNG') return photo
  const bare = Buffer.allocUnsafeSlow(content.length)
  let size = content.copy(bare, 0, 0, 8)
  for (let at = 8, end; at + 12 <= content.length; at = end) {
    end = at + 12 + content.readUInt32BE(at)
    if (content.toString('latin1', at + 5, at + 8) !== 'TXt') size += content.copy(bare, size, at, end)
  }
  return bare.subarray(0, size)
}
