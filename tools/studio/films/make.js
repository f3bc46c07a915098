// Makes the films of the introductions from the pieces that films.py has rendered (see ../README.md).
//   node make.js FILM ...               saves .mp4 and .webm, and a frame as .webp
//   node make.js FILM SECONDS OUT.png   saves the frame at this time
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

/** Opens a page that draws the film. Returns a function that draws the frame at a time as PNG. */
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
  return async (time) => {
    const url = await page.evaluate((now) => {
      window.drawFrame(now)
      return document.querySelector('canvas').toDataURL()
    }, time)
    return Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')
  }
}

async function saveFilm(drawFrame, { path, seconds, still }) {
  const output = join(root, 'src/features', path)
  const colours = [
    '-pix_fmt',
    'yuv420p',
    '-color_range',
    'tv',
    '-colorspace',
    'bt709',
    '-color_primaries',
    'bt709',
    '-color_trc',
    'bt709',
  ]
  const encoder = spawn(
    'ffmpeg',
    [
      ...['-y', '-v', 'error', '-f', 'image2pipe', '-framerate', framesPerSecond, '-c:v', 'png', '-i', '-'],
      ...['-filter_complex', 'scale=out_color_matrix=bt709:out_range=tv,split[a][b]'],
      ...[
        '-map',
        '[a]',
        '-c:v',
        'libx264',
        '-preset',
        'medium',
        '-crf',
        20,
        ...colours,
        '-movflags',
        '+faststart',
        `${output}.mp4`,
      ],
      ...[
        '-map',
        '[b]',
        '-c:v',
        'libvpx-vp9',
        '-crf',
        30,
        '-b:v',
        0,
        '-cpu-used',
        4,
        '-row-mt',
        1,
        ...colours,
        `${output}.webm`,
      ],
    ],
    { stdio: ['pipe', 'inherit', 'inherit'] },
  )
  const ended = once(encoder, 'exit')
  for (let frame = 0; frame < seconds * framesPerSecond; frame++) {
    if (!encoder.stdin.write(await drawFrame(frame / framesPerSecond))) await once(encoder.stdin, 'drain')
  }
  encoder.stdin.end()
  const [exitCode] = await ended
  if (exitCode) throw new Error(`ffmpeg has failed: ${exitCode}`)
  if (!still) return
  const [time, width] = still
  await sharp(await drawFrame(time))
    .resize(width)
    .webp({ quality: 88 })
    .toFile(`${output}.webp`)
}

const names = process.argv.slice(2)
const browser = await chromium.launch({ executablePath: installBrowser() })
try {
  if (names[1] && !films[names[1]]) {
    const [name, times, output] = names
    const drawFrame = await openFilm(browser, name)
    for (const time of times.split(','))
      await writeFile(output.replace('%', time), await drawFrame(Number(time)))
  } else {
    for (const name of names) await saveFilm(await openFilm(browser, name), films[name])
  }
} finally {
  await browser.close()
}
