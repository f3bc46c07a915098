import type { CatalogPart } from '../../../core/models/catalog-part'
import { fetchPilePartsByClass } from '../api'
import { type PartServices, PartsPageBloc } from '../parts/parts-page-bloc'
import { pocketsWith } from '../parts/pockets-with'

export type KnownPart = Pick<CatalogPart, 'partNumber'> & Partial<CatalogPart>

/** One part, in all pockets where the user has it. */
export class PartPageBloc extends PartsPageBloc {
  constructor(
    services: PartServices,
    readonly part: KnownPart,
  ) {
    super(
      services,
      async () => pocketsWith(services.scans, await fetchPilePartsByClass(services.api, part.partNumber)),
      ({ partNum }) => partNum === part.partNumber,
    )
  }
}
