import type { PhotoOptions } from './photo-crop-plan'
import type { PhotoWorkerResponse, PhotoWorkerRequest } from './photo-worker'

export type { PhotoOptions }

/** The file is none that this browser can read. */
export class UnreadablePhotoError extends Error {
  override readonly name = 'UnreadablePhotoError'
}

/** The viewfinder's shape, and as many pixels as recognising bricks can use. */
export const scanPhoto: PhotoOptions = { ratio: 3 / 4, minWidth: 1440, maxWidth: 3024 }

interface Preview {
  /** In pixels. */
  readonly width: number
  /** Gets the picture, cut like the photo, as soon as it can be shown; sending it takes longer to get ready. */
  readonly show: (picture: ImageBitmap) => void
}

let worker: Worker | undefined

/** Loads what photos are prepared with, so that the first one waits for nothing, not even for the network. */
export function startPhotoWorker(): Worker {
  if (worker) return worker
  const newWorker = new Worker(new URL('photo-worker.ts', import.meta.url), { type: 'module' })
  // The next photo tries again.
  newWorker.addEventListener('error', () => (worker = undefined))
  return (worker = newWorker)
}

/**
 * Turns a camera's picture or a chosen file into a photo that can be sent: an upright JPEG that tells nothing but the
 * picture. The page stays free to move meanwhile.
 */
export async function preparePhoto(
  source: Blob | ImageBitmap,
  options: PhotoOptions = scanPhoto,
  preview?: Preview,
): Promise<Blob> {
  const photoWorker = startPhotoWorker()
  const { port1: port, port2 } = new MessageChannel()
  const abortController = new AbortController()
  const request: PhotoWorkerRequest = { source, options, previewWidth: preview?.width }
  const response = await new Promise<Exclude<PhotoWorkerResponse, { preview: ImageBitmap }>>((resolve) => {
    port.addEventListener('message', ({ data }: MessageEvent<PhotoWorkerResponse>) => {
      if ('preview' in data) preview?.show(data.preview)
      else resolve(data)
    })
    port.start()
    photoWorker.addEventListener('error', ({ message }) => resolve({ error: message }), {
      signal: abortController.signal,
    })
    photoWorker.postMessage(request, source instanceof Blob ? [port2] : [port2, source])
  })
  port.close()
  abortController.abort()
  if ('error' in response) throw new UnreadablePhotoError(response.error)
  return response.photo
}
