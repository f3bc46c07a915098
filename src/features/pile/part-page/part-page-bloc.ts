import type { CatalogPart } from '../../../core/models/catalog-part'
import { fetchPilePartsByClass } from '../api'
import type { PartServices } from '../parts/parts-page-bloc'
import { PocketPartsBloc } from '../parts/pocket-parts-bloc'

export type KnownPart = Pick<CatalogPart, 'partNumber'> & Partial<CatalogPart>

/** Holds all bricks with the same part number, from all pockets. */
export class PartPageBloc extends PocketPartsBloc {
  constructor(
    services: PartServices,
    readonly part: KnownPart,
    /** Number of bricks that the previous page has shown. Used until the bricks have loaded. */
    readonly knownCount?: number,
  ) {
    super(
      services,
      () => fetchPilePartsByClass(services.api, part.partNumber),
      ({ partNum }) => partNum === part.partNumber,
    )
  }
}
