import type { Brick } from '../../../core/models/brick'
import { openPartFinder } from '../../catalogue'
import { openColourMenu } from '../colours/colour-menu'
import { openBrickMenu } from './brick-menu'
import type { BricksPageBloc } from '../bricks/bricks-page-bloc'
import { trySaveWithToast } from '../try-save-with-toast'

/** Opens a menu in which the user can change the shape or colour of a brick, and remove or restore it. */
export async function editBrick(
  page: BricksPageBloc,
  brick: Brick,
  photo: string,
  toggleAvailability: (brick: Brick) => void,
): Promise<void> {
  const { scans, catalogue, tips } = page.services
  catalogue.loadIfStale()
  const action = await openBrickMenu(photo, brick, scans.colours.state.data ?? [])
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
