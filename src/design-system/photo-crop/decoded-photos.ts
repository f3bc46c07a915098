import { useEffect, useState } from 'react'

interface DecodedPhoto {
  readonly picture: Promise<ImageBitmap>
  users: number
}

/** A decoded photo takes some 17 MB: each is decoded once for all who show parts of it, and freed after the last. */
const photos = new Map<string, DecodedPhoto>()
/** A list that is scrolled, and a page that replaces another, want it again at once. */
const keptFor = 5000

function takePhoto(source: string): { picture: Promise<ImageBitmap>; release: () => void } {
  const photo = photos.get(source) ?? { picture: decode(source), users: 0 }
  photos.set(source, photo)
  photo.users++
  // The next one who asks tries again.
  photo.picture.catch(() => photos.get(source) === photo && photos.delete(source))
  const release = () =>
    setTimeout(() => {
      if (--photo.users > 0) return
      if (photos.get(source) === photo) photos.delete(source)
      photo.picture.then((picture) => picture.close()).catch(() => undefined)
    }, keptFor)
  return { picture: photo.picture, release }
}

async function decode(source: string): Promise<ImageBitmap> {
  const answer = await fetch(source)
  if (!answer.ok) throw new Error(`The photo could not be loaded: ${answer.status}`)
  return createImageBitmap(await answer.blob())
}

/** The photo at an address (also `blob:` and `data:`), decoded: `undefined` until it is there, `null` when it failed. */
export function useDecodedPhoto(source: string): ImageBitmap | null | undefined {
  const [loaded, setLoaded] = useState<{ source: string; picture: ImageBitmap | null }>()
  useEffect(() => {
    let isShown = true
    const { picture, release } = takePhoto(source)
    picture.then(
      (picture) => isShown && setLoaded({ source, picture }),
      () => isShown && setLoaded({ source, picture: null }),
    )
    return () => {
      isShown = false
      release()
    }
  }, [source])
  return loaded?.source === source ? loaded.picture : undefined
}
