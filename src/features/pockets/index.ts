export type { ColorSchemeEntry } from './color-scheme'
export * from './pocket-badge'
export { openNewPocketSheet, openPocketEditor, type PocketLabel } from './pocket-editor'
