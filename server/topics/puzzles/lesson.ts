import { fileURLToPath } from 'node:url'
import sharp, { type OverlayOptions } from 'sharp'
import { world, type Idea, type PartCount } from '../../bricks/world'
import { HttpError } from '../../http/errors'
import type { Route } from '../../http/router'
import { Queue } from '../../queue'
import { findPuzzle, ideaOfPuzzle } from './puzzle'

/** Stands in for the user's own puzzle, whose outline is a hint. */
const example = 'pages/lesson.webp'

/** The pictures that explain the game with the bricks of the user's own puzzle. Step 1 is its card. */
const steps: Record<number, (idea: Idea) => Promise<Buffer>> = {
  2: (idea) => drawParts(idea.parts, 296),
  3: (idea) => drawParts(idea.parts, 296, true),
  4: () => drawModel(example, 654, 412, true),
  5: (idea) => drawParts(idea.pages[0]?.parts ?? idea.parts, 412),
  6: () => drawModel(example, 320, 392),
}

const pictures = fileURLToPath(new URL('../../pictures/', import.meta.url))
const clear = { r: 0, g: 0, b: 0, alpha: 0 }
const ink = '#333130'
const tile = 190

export function lessonSteps(origin: string, puzzleId: string) {
  return Object.keys(steps).map((step) => ({
    step_number: Number(step),
    step_img_url: `${origin}/puzzles/${puzzleId}/lesson/${step}.webp`,
  }))
}

/** Each takes threads that also read files. There are some hundred small pictures, each drawn once. */
const queue = new Queue(1)
const drawn = new Map<string, Buffer>()

export const lessonRoute: Route = {
  path: '/puzzles/:id/lesson/:step',
  handle: async ({ address }, _services, { id, step }) => {
    const number = parseInt(step!, 10)
    const draw = steps[number]
    if (!draw) throw new HttpError(404, 'NOT_FOUND', 'There is no such picture')
    const idea = ideaOfPuzzle(findPuzzle(id!).puzzle)
    const name = `${idea.id} ${number}`
    // Each in their own turn: else whoever asks for all of them has everybody wait for the last.
    const drawOnce = async () => {
      const picture = drawn.get(name) ?? (await draw(idea))
      drawn.set(name, picture)
      return picture
    }
    const content = drawn.get(name) ?? (await queue.run({ address, account: '' }, drawOnce))
    return new Response(new Uint8Array(content), {
      headers: {
        'Content-Type': 'image/webp',
        'Cache-Control': 'public, max-age=86400',
        'Access-Control-Allow-Origin': '*',
      },
    })
  },
}

/** Three of the parts side by side, the first of them on a chosen tile if asked for. */
async function drawParts(parts: readonly PartCount[], height: number, isChosen = false): Promise<Buffer> {
  const shown = [...new Set(parts.map(({ part }) => part))].slice(0, 3)
  const left = (654 - shown.length * tile - (shown.length - 1) * 24) / 2
  const top = (height - tile) / 2
  const layers = await Promise.all(
    shown.map(async (part, index): Promise<OverlayOptions[]> => {
      const place = { left: Math.round(left + index * (tile + 24)), top }
      const picture = await fit(world().parts.get(part)!.picture, tile - 40, tile - 40)
      const colour = isChosen && index === 0 ? '#ff5700' : '#f3f1f0'
      const ground = Buffer.from(
        `<svg width="${tile}" height="${tile}"><rect width="100%" height="100%" rx="24" fill="${colour}"/></svg>`,
      )
      return [
        { input: ground, ...place },
        { input: picture, left: place.left + 20, top: place.top + 20 },
      ]
    }),
  )
  return sheet(654, height).composite(layers.flat()).webp().toBuffer()
}

/** The finished model, or only its outline. */
async function drawModel(path: string, width: number, height: number, isOutline = false): Promise<Buffer> {
  const model = await fit(path, width, height)
  if (!isOutline) return model
  const outline = { input: model, blend: 'dest-in' as const }
  return sharp({ create: { width, height, channels: 4, background: ink } })
    .composite([outline])
    .webp()
    .toBuffer()
}

function fit(path: string, width: number, height: number): Promise<Buffer> {
  return sharp(pictures + path)
    .resize(width, height, { fit: 'contain', background: clear })
    .webp()
    .toBuffer()
}

function sheet(width: number, height: number) {
  return sharp({ create: { width, height, channels: 4, background: clear } })
}
