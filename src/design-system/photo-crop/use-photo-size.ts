import { useEffect, useState } from 'react'

export interface PhotoSize {
  readonly width: number
  readonly height: number
}

/** Usual size of a photo in portrait format, returned until the photo has loaded. */
const defaultSize: PhotoSize = { width: 1500, height: 2000 }

/** Returns the size of a photo in its own pixels. */
export function usePhotoSize(photo: string): PhotoSize {
  const [measured, setMeasured] = useState({ photo: '', size: defaultSize })
  useEffect(() => {
    const image = new Image()
    const controller = new AbortController()
    image.addEventListener(
      'load',
      () => setMeasured({ photo, size: { width: image.naturalWidth, height: image.naturalHeight } }),
      { signal: controller.signal },
    )
    image.src = photo
    return () => controller.abort()
  }, [photo])
  return measured.photo === photo ? measured.size : defaultSize
}
