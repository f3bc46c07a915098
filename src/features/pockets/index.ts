export type { ColorSchemeEntry } from './color-scheme'
