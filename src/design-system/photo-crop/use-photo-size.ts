import { useEffect, useState } from 'react'

export interface PhotoSize {
  readonly width: number
  readonly height: number
}

/** Of cameras held upright; it holds until the photo is there. */
const defaultSize: PhotoSize = { width: 1500, height: 2000 }

/** How large a photo is, in its own pixels. */
export function usePhotoSize(photo: string): PhotoSize {
  const [known, setKnown] = useState({ photo: '', size: defaultSize })
  useEffect(() => {
    const image = new Image()
    const ended = new AbortController()
    image.addEventListener(
      'load',
      () => setKnown({ photo, size: { width: image.naturalWidth, height: image.naturalHeight } }),
      { signal: ended.signal },
    )
    image.src = photo
    return () => ended.abort()
  }, [photo])
  return known.photo === photo ? known.size : defaultSize
}
