/** A picture to scan instead of the camera's. */
export type ScanImageSource =
  | { readonly kind: 'customImage'; readonly file: Blob }
  | { readonly kind: SampleImage }

export type SampleImage =
  | 'demoImage'
  | 'smallImage'
  | 'mediumImage'
  | 'largeImage'
  | 'afolImage'
  | 'afolSmImage'

/**
 * Photos that can be scanned instead of the camera's picture. The server's tests of the recognition use them
 * too.
 */
const sampleUrls: Record<SampleImage, string> = {
  demoImage: new URL('../../../../server/bricks/samples/demo.jpg', import.meta.url).href,
  smallImage: new URL('../../../../server/bricks/samples/01.jpg', import.meta.url).href,
  mediumImage: new URL('../../../../server/bricks/samples/03.jpg', import.meta.url).href,
  largeImage: new URL('../../../../server/bricks/samples/04.jpg', import.meta.url).href,
  // For pockets: the first photo has about as many bricks as a pocket should have, the second one only a few.
  afolImage: new URL('../../../../server/bricks/samples/demo.jpg', import.meta.url).href,
  afolSmImage: new URL('../../../../server/bricks/samples/02.jpg', import.meta.url).href,
}

export async function readScanImage(source: ScanImageSource): Promise<Blob> {
  if (source.kind === 'customImage') return source.file
  const response = await fetch(sampleUrls[source.kind])
  if (!response.ok) throw new Error('File not found')
  return response.blob()
}
