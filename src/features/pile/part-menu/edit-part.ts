import type { PilePart } from '../../../core/models/pile-part'
import { openPartFinder } from '../../catalogue'
import { openColourMenu } from '../colours/colour-menu'
import { openPartMenu } from './part-menu'
import type { PartsPageBloc } from '../parts/parts-page-bloc'
import { trySaveWithToast } from '../try-save-with-toast'

/** Opens a menu in which the user can change the shape or colour of a brick, and remove or restore it. */
export async function editBrick(
  page: PartsPageBloc,
  brick: PilePart,
  photo: string,
  toggleAvailability: (brick: PilePart) => void,
): Promise<void> {
  const { scans, catalogue, tips } = page.services
  catalogue.loadIfStale()
  const action = await openPartMenu(photo, brick, scans.colours.state.data ?? [])
  if (action === 'remove') toggleAvailability(brick)
  if (action === 'shape')
    await openPartFinder({
      catalogue,
      tips,
      photo,
      bricks: [brick],
      onPick: (shape) => void trySaveWithToast(page.brickReplaced(brick, shape)),
    })
  if (action === 'colour') {
    const choice = await openColourMenu(photo, [brick], scans.colours)
    if (choice) await trySaveWithToast(page.brickColorChanged(brick, choice))
  }
}
