import type { SnBDataSource } from '../api/types.generated'

/** Source of bricks: the pile for quick play (`single`), sets (`collection`) or pockets (`multiscan`). */
export type ScanMode = 'single' | 'collection' | 'multiscan'

export const scanModes: readonly ScanMode[] = ['single', 'collection', 'multiscan']

/** Name of each scan mode in GraphQL. */
export const dataSources: Record<ScanMode, SnBDataSource> = {
  single: 'CURRENT',
  collection: 'COLLECTION',
  multiscan: 'POM',
}
