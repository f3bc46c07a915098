import { useEffect, useState } from 'react'

export interface PhotoSize {
  readonly width: number
  readonly height: number
}

/** Of cameras held upright; it holds until the photo is there. */
const defaultSize: PhotoSize = { width: 1500, height: 2000 }

/** How large a photo is, in its own pixels. */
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
