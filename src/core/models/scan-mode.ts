import type { SnBDataSource } from '../api/types.generated'

/** A source of bricks: the quick-play scan (`single`), sets (`collection`) or pockets (`multiscan`). */
export type ScanMode = 'single' | 'collection' | 'multiscan'

export const scanModes: readonly ScanMode[] = ['single', 'collection', 'multiscan']

/** Name of each source in GraphQL. */
export const dataSources: Record<ScanMode, SnBDataSource> = {
  single: 'CURRENT',
  collection: 'COLLECTION',
  multiscan: 'POM',
}
