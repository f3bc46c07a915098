// Makes the films of the introductions from the pieces that films.py has rendered (see ../README.md).
//   node make.js FILM ...               saves .mp4 and .webm, and a frame as .webp
//   node make.js FILM SECONDS OUT.jpg   saves the frame at this time
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from '@playwright/test'
import sharp from 'sharp'
import { installBrowser } from '../../browser.js'

const root = fileURLToPath(new URL('../../../', import.meta.url))
const renderedFolder = join(tmpdir(), 'brick-studio/films')
const framesPerSecond = 30

/** `still`: time of the frame that the app shows if the film can't be played, and the frame's width. */
const films = {
  welcome: { path: 'onboarding/first-run/media/welcome', seconds: 12, height: 1080, still: [0, 720] },
  spread: { path: 'scanner/how-to/media/spread', seconds: 8, height: 864, still: [4.3, 540] },
  aside: { path: 'scanner/how-to/media/aside', seconds: 6, height: 864, still: [2.95, 540] },
  centre: { path: 'scanner/how-to/media/centre', seconds: 7, height: 864, still: [3.4, 540] },
  multiscan: { path: 'pockets/intro/media/multiscan-animation', seconds: 14, height: 864 },
}
const fonts = {
  Inter: 'inter/files/inter-latin-standard-normal',
  'Geist Mono': 'geist-mono/files/geist-mono-latin-wght-normal',
}

/** Opens a page that draws the film. Returns a function that draws frames as JPEG. */
async function openFilm(browser, name) {
  const page = await browser.newPage()
  page.on('pageerror', (error) => console.error(error))
  await page.route('http://studio/**', (route) => {
    const { pathname } = new URL(route.request().url())
    const [, folder, file] = pathname.split('/')
    if (folder)
      return route.fulfill({
        path: folder === 'rendered' ? join(renderedFolder, file) : join(root, pathname),
      })
    const fontFaces = Object.entries(fonts).map(
      ([font, path]) =>
        `@font-face { font-family: ${font}; src: url(/node_modules/@fontsource-variable/${path}.woff2) }`,
    )
    const body = `<style>${fontFaces.join('')}</style><canvas width="720" height="${films[name].height}"></canvas>`
    return route.fulfill({ contentType: 'text/html', body })
  })
  await page.goto('http://studio/')
  await page.evaluate(
    async ([film, names]) => {
      await Promise.all(names.map((font) => document.fonts.load(`16px ${font}`)))
      const stories = await import('/tools/studio/films/stories.js')
      window.drawFrame = await stories[film]()
    },
    [name, Object.keys(fonts)],
  )
  return async (times) => {
    const urls = await page.evaluate((moments) => {
      const canvas = document.querySelector('canvas')
      return moments.map((now) => {
        window.drawFrame(now)
        return canvas.toDataURL('image/jpeg', 0.98)
      })
    }, times)
    return urls.map((url) => Buffer.from(url.slice(url.indexOf(',') + 1), 'base64'))
  }
}

async function saveFilm(drawFrames, { path, seconds, still }) {
  const output = join(root, 'src/features', path)
  const input = `-y -v error -f image2pipe -framerate ${framesPerSecond} -c:v mjpeg -i -`
  // Without the flags, white would get a green tint.
  const scale = 'scale=out_color_matrix=bt709:out_range=tv:flags=accurate_rnd+full_chroma_int'
  const filter = `-filter_complex ${scale},format=yuv420p,split[a][b]`
  const colours = '-color_range tv -colorspace bt709 -color_primaries bt709 -color_trc bt709'
  const mp4 = `-map [a] -c:v libx264 -preset medium -crf 20 ${colours} -movflags +faststart ${output}.mp4`
  const webm = `-map [b] -c:v libvpx-vp9 -crf 30 -b:v 0 -cpu-used 4 -row-mt 1 ${colours} ${output}.webm`
  const encoder = spawn('ffmpeg', `${input} ${filter} ${mp4} ${webm}`.split(' '), {
    stdio: ['pipe', 'inherit', 'inherit'],
  })
  const ended = once(encoder, 'exit')
  const times = Array.from({ length: seconds * framesPerSecond }, (_, frame) => frame / framesPerSecond)
  while (times.length) {
    for (const frame of await drawFrames(times.splice(0, 15)))
      if (!encoder.stdin.write(frame)) await once(encoder.stdin, 'drain')
  }
  encoder.stdin.end()
  const [exitCode] = await ended
  if (exitCode) throw new Error(`ffmpeg has failed: ${exitCode}`)
  if (!still) return
  const [time, width] = still
  const [frame] = await drawFrames([time])
  await sharp(frame).resize(width).webp({ quality: 75, effort: 6 }).toFile(`${output}.webp`)
}

const names = process.argv.slice(2)
const browser = await chromium.launch({ executablePath: installBrowser() })
try {
  if (names[1] && !films[names[1]]) {
    const [name, time, output] = names
    const drawFrames = await openFilm(browser, name)
    for (const [index, frame] of (await drawFrames(time.split(',').map(Number))).entries())
      await writeFile(output.replace('%', index), frame)
  } else {
    for (const name of names) await saveFilm(await openFilm(browser, name), films[name])
  }
} finally {
  await browser.close()
}
