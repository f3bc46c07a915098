import { memo } from 'react'
import type { PilePart } from '../../../core/models/pile-part'
import { useStateOf } from '../../../core/use-state-of'
import { editBrick } from '../part-menu/edit-part'
import type { PartsPageBloc } from '../parts/parts-page-bloc'
import { PartCropTile } from './crop-tile'

interface PileTileProps {
  page: PartsPageBloc
  /** URL of the scan's photo. */
  photo: string
  /**
   * A brick from `PartsPageState.shownBricks`. It may be outdated, so the tile renders `currentBrick`
   * instead.
   */
  brick: PilePart
  toggleAvailability: (brick: PilePart) => void
}

/**
 * Shows the current state of a brick. A tap removes or restores it, and a long press opens its menu. After a
 * change, only this tile renders again, not the whole list.
 */
export const PileTile = memo(function PileTile({ page, photo, brick, toggleAvailability }: PileTileProps) {
  const currentBrick = useStateOf(page.pile, () => page.pile.currentBrick(brick))
  return (
    <PartCropTile
      photo={photo}
      brick={currentBrick ?? brick}
      onTap={toggleAvailability}
      onLongPress={(pressed) => void editBrick(page, pressed, photo, toggleAvailability)}
      testId="recognition_scan_is_loaded"
    />
  )
})
