export { openLinkShareSheet, type SharedLink } from './link-share-sheet'
export { hashtag, openPictureShareSheet, type SharedPost } from './picture/picture-share-sheet'
export { SharePicture } from './picture/share-picture'
export { SharePreview } from './picture/share-preview'
