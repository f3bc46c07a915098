import type { CatalogPart } from '../../../core/models/catalog-part'
import { fetchBricksOfPart } from '../api'
import type { BrickServices } from '../bricks/bricks-page-bloc'
import { PocketBricksBloc } from '../bricks/pocket-bricks-bloc'

export type KnownPart = Pick<CatalogPart, 'partNumber'> & Partial<CatalogPart>

/** Holds all bricks with the same part number, from all pockets. */
export class PartPageBloc extends PocketBricksBloc {
  constructor(
    services: BrickServices,
    readonly part: KnownPart,
    /** Number of bricks that the previous page has shown. Used until the bricks have loaded. */
    readonly knownCount?: number,
  ) {
    super(
      services,
      () => fetchBricksOfPart(services.api, part.partNumber),
      ({ partNum }) => partNum === part.partNumber,
    )
  }
}
