import type { PilePart } from '../../../core/models/pile-part'
import { openPartFinder } from '../../catalogue'
import { openColourMenu } from '../colours/colour-menu'
import { openPartMenu } from './part-menu'
import type { PartsPageBloc } from '../parts/parts-page-bloc'
import { trySaveWithToast } from '../try-save-with-toast'

/** Opens a menu in which the user can change the shape or colour of a brick, and remove or restore it. */
export async function editPart(
  page: PartsPageBloc,
  part: PilePart,
  photo: string,
  toggleAvailability: (part: PilePart) => void,
): Promise<void> {
  const { scans, catalogue, tips } = page.services
  catalogue.loadIfStale()
  const action = await openPartMenu(photo, part, scans.colours.state.data ?? [])
  if (action === 'remove') toggleAvailability(part)
  if (action === 'shape')
    await openPartFinder({
      catalogue,
      tips,
      photo,
      parts: [part],
      onPick: (shape) => void trySaveWithToast(page.partReplaced(part, shape)),
    })
  if (action === 'colour') {
    const choice = await openColourMenu(photo, [part], scans.colours)
    if (choice) await trySaveWithToast(page.partColorChanged(part, choice))
  }
}
