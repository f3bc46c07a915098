import type { SnBDataSource } from '../api/types.generated'

/** Where bricks come from: one quick scan, the user's sets, or the scans kept in pockets. */
export type ScanMode = 'single' | 'collection' | 'multiscan'

export const scanModes: readonly ScanMode[] = ['single', 'collection', 'multiscan']

/** The server's words for them. */
export const dataSources: Record<ScanMode, SnBDataSource> = {
  single: 'CURRENT',
  collection: 'COLLECTION',
  multiscan: 'POM',
}
