import { type PhotoOptions, planPhoto } from './photo-crop-plan'

export interface PhotoWorkerRequest {
  readonly source: Blob | ImageBitmap
  readonly options: PhotoOptions
  /** Width in pixels of a preview that is sent before the photo. By default, there is none. */
  readonly previewWidth?: number
}

export type PhotoWorkerResponse = { preview: ImageBitmap } | { photo: Blob } | { error: string }

const jpegOptions = { type: 'image/jpeg', quality: 0.95 }

onmessage = async ({ data, ports: [port] }: MessageEvent<PhotoWorkerRequest>) => {
  const response = await processPhoto(data, (preview) => port?.postMessage({ preview }, [preview])).catch(
    (error: unknown): PhotoWorkerResponse => ({ error: String(error) }),
  )
  port?.postMessage(response)
}

async function processPhoto(
  { source, options, previewWidth }: PhotoWorkerRequest,
  onPreview: (preview: ImageBitmap) => void,
): Promise<PhotoWorkerResponse> {
  // Decoding rotates the picture upright. Encoding omits metadata, such as when and where it was taken.
  const picture = source instanceof Blob ? await createImageBitmap(source) : source
  const plan = planPhoto(picture.width, picture.height, options)
  const turns = options.quarterTurns ?? 0
  const [width, height] = turns % 2 ? [plan.height, plan.width] : [plan.width, plan.height]
  const canvas = new OffscreenCanvas(width, height)
  // `willReadFrequently` keeps the canvas in main memory. Otherwise, its pixels would have to be copied from
  // the graphics card for encoding.
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  // Otherwise, transparent pictures would get a black background.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  context.translate(width / 2, height / 2)
  context.rotate((turns * Math.PI) / 2)
  context.drawImage(
    picture,
    plan.left,
    plan.top,
    plan.cropWidth,
    plan.cropHeight,
    -plan.width / 2,
    -plan.height / 2,
    plan.width,
    plan.height,
  )
  picture.close()
  const encoding = canvas.convertToBlob(jpegOptions)
  if (previewWidth)
    onPreview(await createImageBitmap(canvas, { resizeWidth: previewWidth, resizeQuality: 'medium' }))
  return { photo: await encoding }
}
