/** A picture to scan instead of what the camera sees. */
export type ScanImageSource =
  | { readonly kind: 'customImage'; readonly file: Blob }
  | { readonly kind: TestImage }

export type TestImage =
  | 'demoImage'
  | 'smallImage'
  | 'mediumImage'
  | 'largeImage'
  | 'afolImage'
  | 'afolSmImage'
