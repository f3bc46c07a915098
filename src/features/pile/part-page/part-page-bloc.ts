import type { CatalogPart } from '../../../core/models/catalog-part'
import type { Use } from '../../../core/services'
import { fetchPilePartsByClass } from '../api'
import { PartsPageBloc } from '../parts/parts-page-bloc'
import { pocketsWith } from '../parts/pockets-with'

export type KnownPart = Pick<CatalogPart, 'partNumber'> & Partial<CatalogPart>

/** One part, in all pockets where the user has it. */
export class PartPageBloc extends PartsPageBloc {
  constructor(
    { api, events, scans }: Use<'api' | 'events' | 'scans'>,
    readonly part: KnownPart,
  ) {
    super(
      { api, events },
      async () => pocketsWith(scans, await fetchPilePartsByClass(api, part.partNumber)),
      ({ partNum }) => partNum === part.partNumber,
    )
  }
}
