export { openLinkShareSheet, type SharedLink } from './link-share-sheet'
