// Renders the app's icons from `public/icons/icon.svg`. Run it after a change: `node tools/icons.js`.
import { join } from 'node:path'
import sharp from 'sharp'
import { root } from './prepare.js'

const folder = join(root, 'public/icons')
const orange = '#ff5700'

for (const [name, size, hasBackground] of [
  ['icon-192', 192],
  ['icon-512', 512],
  // Phones crop these icons to their own shape, so the background must fill the whole square.
  ['icon-maskable-512', 512, true],
  ['apple-touch-icon', 180, true],
]) {
  const icon = sharp(join(folder, 'icon.svg'), { density: 600 }).resize(size)
  await (hasBackground ? icon.flatten({ background: orange }) : icon)
    .png({ palette: true })
    .toFile(join(folder, `${name}.png`))
}
