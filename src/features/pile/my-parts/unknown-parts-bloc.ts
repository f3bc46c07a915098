import { isUnknown } from '../../../core/models/part-shape'
import type { Use } from '../../../core/services'
import { fetchOwnParts } from '../../catalogue'
import { PartsPageBloc } from '../parts/parts-page-bloc'
import { pocketsWith } from '../parts/pockets-with'

/** Bricks in the user's pockets that nobody has named yet. */
export class UnknownPartsBloc extends PartsPageBloc {
  constructor({ api, events, scans }: Use<'api' | 'events' | 'scans'>) {
    super({ api, events }, async () => pocketsWith(scans, (await fetchOwnParts(api)).unknown), isUnknown)
  }
}
