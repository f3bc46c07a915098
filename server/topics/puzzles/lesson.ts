import { fileURLToPath } from 'node:url'
import sharp, { type OverlayOptions } from 'sharp'
import { world, type Idea, type PartCount } from '../../bricks/world'
import { HttpError } from '../../http/errors'
import type { Route } from '../../http/router'
import { Queue } from '../../queue'
import { findPuzzle, ideaOfPuzzle } from './puzzle'

/**
 * Model that serves as an example, first as an outline and then as a picture. The model of the user's own
 * puzzle would reveal the solution.
 */
const exampleModel = 'pages/lesson.webp'

/**
 * Functions that draw the pictures for the introduction to the game, with the bricks of the user's puzzle.
 * For step 1, the app shows the card of the puzzle instead.
 */
const drawStep: Record<number, (idea: Idea) => Promise<Buffer>> = {
  2: (idea) => drawParts(idea.parts, 296),
  3: (idea) => drawParts(idea.parts, 296, true),
  4: () => drawModel(exampleModel, pictureWidth, 412, true),
  5: (idea) => drawParts(idea.pages[0]?.parts ?? idea.parts, 412),
  6: () => drawModel(exampleModel, 320, 392),
}

const picturesFolder = fileURLToPath(new URL('../../pictures/', import.meta.url))
const transparent = { r: 0, g: 0, b: 0, alpha: 0 }
const outlineColour = '#333130'
/** Width of all pictures except that of step 6. */
const pictureWidth = 654
const tileSize = 190
const tileGap = 24
const tilePadding = 20

export function onboardingAssets(origin: string, puzzleId: string) {
  return Object.keys(drawStep).map((step) => ({
    step_number: Number(step),
    step_img_url: `${origin}/puzzles/${puzzleId}/lesson/${step}.webp`,
  }))
}

/** Draws one picture at a time, because drawing occupies threads that also have to read files. */
const queue = new Queue(1)
/** Contains at most a few hundred small pictures, so none are removed. */
const pictureCache = new Map<string, Buffer>()

export const lessonRoute: Route = {
  path: '/puzzles/:id/lesson/:step',
  handle: async ({ address }, _services, { id, step }) => {
    const number = parseInt(step!, 10)
    const draw = drawStep[number]
    if (!draw) throw new HttpError(404, 'NOT_FOUND', 'There is no such picture')
    const idea = ideaOfPuzzle(findPuzzle(id!).puzzle)
    const cacheKey = `${idea.id} ${number}`
    // Each request gets its own place in the queue, even if another client has requested the same picture.
    // Sharing that client's place could mean waiting for all of its other pictures.
    const drawIfMissing = async () => {
      const picture = pictureCache.get(cacheKey) ?? (await draw(idea))
      pictureCache.set(cacheKey, picture)
      return picture
    }
    const content = pictureCache.get(cacheKey) ?? (await queue.run({ address, account: '' }, drawIfMissing))
    return new Response(new Uint8Array(content), {
      headers: {
        'Content-Type': 'image/webp',
        'Cache-Control': 'public, max-age=86400',
        'Access-Control-Allow-Origin': '*',
      },
    })
  },
}

/** Draws up to three parts side by side. `isChosen`: whether to highlight the first one. */
async function drawParts(parts: readonly PartCount[], height: number, isChosen = false): Promise<Buffer> {
  const shown = [...new Set(parts.map(({ part }) => part))].slice(0, 3)
  const left = (pictureWidth - shown.length * tileSize - (shown.length - 1) * tileGap) / 2
  const top = (height - tileSize) / 2
  const layers = await Promise.all(
    shown.map(async (part, index): Promise<OverlayOptions[]> => {
      const position = { left: Math.round(left + index * (tileSize + tileGap)), top }
      const partSize = tileSize - 2 * tilePadding
      const picture = await loadPicture(world().parts.get(part)!.picture, partSize, partSize)
      const colour = isChosen && index === 0 ? '#ff5700' : '#f3f1f0'
      const background = Buffer.from(
        `<svg width="${tileSize}" height="${tileSize}"><rect width="100%" height="100%" rx="24" fill="${colour}"/></svg>`,
      )
      return [
        { input: background, ...position },
        { input: picture, left: position.left + tilePadding, top: position.top + tilePadding },
      ]
    }),
  )
  return createCanvas(pictureWidth, height).composite(layers.flat()).webp().toBuffer()
}

/** Draws the finished model, or only its outline. */
async function drawModel(path: string, width: number, height: number, isOutline = false): Promise<Buffer> {
  const model = await loadPicture(path, width, height)
  if (!isOutline) return model
  const outline = { input: model, blend: 'dest-in' as const }
  return sharp({ create: { width, height, channels: 4, background: outlineColour } })
    .composite([outline])
    .webp()
    .toBuffer()
}

function loadPicture(path: string, width: number, height: number): Promise<Buffer> {
  return sharp(picturesFolder + path)
    .resize(width, height, { fit: 'contain', background: transparent })
    .webp()
    .toBuffer()
}

function createCanvas(width: number, height: number) {
  return sharp({ create: { width, height, channels: 4, background: transparent } })
}
