import type { PhotoOptions } from './photo-crop-plan'
import type { PhotoWorkerResponse, PhotoWorkerRequest } from './photo-worker'

export type { PhotoOptions }

/** Thrown if the browser can't read a file as a picture. */
export class UnreadablePhotoError extends Error {
  override readonly name = 'UnreadablePhotoError'
}

/** Photos of scans have the viewfinder's aspect ratio, and a size that suits the recognition of bricks. */
export const scanPhotoOptions: PhotoOptions = { ratio: 3 / 4, minWidth: 1440, maxWidth: 3024 }

interface Preview {
  /** In pixels. */
  readonly width: number
  /**
   * Called with the cropped picture as soon as it can be shown. Preparing the photo for upload takes longer.
   */
  readonly show: (picture: ImageBitmap) => void
}

let worker: Worker | undefined

/**
 * Starts the worker that prepares photos. Called in advance, so that the first photo doesn't wait for the
 * worker's code.
 */
export function startPhotoWorker(): Worker {
  if (worker) return worker
  const newWorker = new Worker(new URL('photo-worker.ts', import.meta.url), { type: 'module' })
  // A worker that has failed is not used again: the next call starts a new one.
  newWorker.addEventListener('error', () => (worker = undefined))
  return (worker = newWorker)
}

/**
 * Converts a camera frame or a chosen file into an upright JPEG without metadata. This runs in a worker, so
 * that the page stays responsive.
 */
export async function preparePhoto(
  source: Blob | ImageBitmap,
  options: PhotoOptions = scanPhotoOptions,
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
