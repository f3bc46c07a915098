import { type PhotoOptions, planPhoto } from './photo-plan'

export interface PhotoTask {
  readonly source: Blob | ImageBitmap
  readonly options: PhotoOptions
}

export type PhotoAnswer = { blob: Blob; width: number; height: number } | { error: string }

const jpeg = { type: 'image/jpeg', quality: 0.95 }

onmessage = async ({ data, ports: [port] }: MessageEvent<PhotoTask>) => {
  const answer = await prepare(data).catch((error: unknown): PhotoAnswer => ({ error: String(error) }))
  port?.postMessage(answer)
}

async function prepare({ source, options }: PhotoTask): Promise<PhotoAnswer> {
  // Decoding turns the picture upright; encoding leaves out where and when it was taken.
  const picture = source instanceof Blob ? await createImageBitmap(source) : source
  const plan = planPhoto(picture.width, picture.height, options)
  const turns = options.quarterTurns ?? 0
  const [width, height] = turns % 2 ? [plan.height, plan.width] : [plan.width, plan.height]
  const canvas = new OffscreenCanvas(width, height)
  // Kept out of the graphics card, from which it would only have to be fetched back.
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  context.translate(width / 2, height / 2)
  context.rotate((turns * Math.PI) / 2)
  context.drawImage(
    picture,
    plan.left,
    plan.top,
    plan.cutWidth,
    plan.cutHeight,
    -plan.width / 2,
    -plan.height / 2,
    plan.width,
    plan.height,
  )
  picture.close()
  return { blob: await canvas.convertToBlob(jpeg), width, height }
}
