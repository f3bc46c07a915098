import type { Use } from '../../../core/services'
import type { PartCatalogBloc } from '../../catalogue'
import type { PartEditTipsBloc } from '../../part-tips'
import type { ScansSummaryBloc } from '../../pockets'

/** What it takes to put bricks right, whatever page they are on. */
export interface PartTools {
  /** Also knows the colours that a brick can have. */
  readonly scans: ScansSummaryBloc
  readonly catalogue: PartCatalogBloc
  readonly tips: PartEditTipsBloc
}

export function partTools({ scans, catalogue, tips }: Use<keyof PartTools>): PartTools {
  return { scans, catalogue, tips }
}
