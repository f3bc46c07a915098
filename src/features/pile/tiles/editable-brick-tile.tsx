import { memo } from 'react'
import type { Brick } from '../../../core/models/brick'
import { useStateOf } from '../../../core/use-state-of'
import { editBrick } from '../brick-menu/edit-brick'
import type { BricksPageBloc } from '../bricks/bricks-page-bloc'
import { BrickTile } from './brick-tile'

interface EditableBrickTileProps {
  page: BricksPageBloc
  /** URL of the scan's photo. */
  photo: string
  /**
   * A brick from `BricksPageState.shownBricks`. It may be outdated, so the tile renders `currentBrick`
   * instead.
   */
  brick: Brick
  toggleAvailability: (brick: Brick) => void
}

/**
 * Shows the current state of a brick. A tap removes or restores it, and a long press opens its menu. After a
 * change, only this tile renders again, not the whole list.
 */
export const EditableBrickTile = memo(function EditableBrickTile({
  page,
  photo,
  brick,
  toggleAvailability,
}: EditableBrickTileProps) {
  const currentBrick = useStateOf(page.pile, () => page.pile.currentBrick(brick))
  return (
    <BrickTile
      photo={photo}
      brick={currentBrick ?? brick}
      onTap={toggleAvailability}
      onLongPress={(pressed) => void editBrick(page, pressed, photo, toggleAvailability)}
      testId="recognition_scan_is_loaded"
    />
  )
})
