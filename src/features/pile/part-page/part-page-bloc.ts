import type { CatalogPart } from '../../../core/models/catalog-part'
import { fetchPilePartsByClass } from '../api'
import type { PartServices } from '../parts/parts-page-bloc'
import { PocketPartsBloc } from '../parts/pocket-parts-bloc'

export type KnownPart = Pick<CatalogPart, 'partNumber'> & Partial<CatalogPart>

/** One part, in all pockets where the user has it. */
export class PartPageBloc extends PocketPartsBloc {
  constructor(
    services: PartServices,
    readonly part: KnownPart,
    /** How many there are, until they have come. */
    readonly knownCount?: number,
  ) {
    super(
      services,
      () => fetchPilePartsByClass(services.api, part.partNumber),
      ({ partNum }) => partNum === part.partNumber,
    )
  }
}
