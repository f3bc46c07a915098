import { memo } from 'react'
import type { PilePart } from '../../../core/models/pile-part'
import { useStateOf } from '../../../core/use-state-of'
import { editPart } from '../part-menu/edit-part'
import type { PartsPageBloc } from '../parts/parts-page-bloc'
import { PartCropTile } from './crop-tile'

interface PileTileProps {
  page: PartsPageBloc
  /** URL of the scan's photo. */
  photo: string
  /**
   * A brick from `PartsPageState.shownParts`. It may be outdated, so the tile renders `currentPart` instead.
   */
  part: PilePart
  toggleAvailability: (part: PilePart) => void
}

/**
 * Shows the current state of a brick. A tap removes or restores it, and a long press opens its menu. After a
 * change, only this tile renders again, not the whole list.
 */
export const PileTile = memo(function PileTile({ page, photo, part, toggleAvailability }: PileTileProps) {
  const currentPart = useStateOf(page.pile, () => page.pile.currentPart(part))
  return (
    <PartCropTile
      photo={photo}
      part={currentPart ?? part}
      onTap={toggleAvailability}
      onLongPress={(pressed) => void editPart(page, pressed, photo, toggleAvailability)}
      testId="recognition_scan_is_loaded"
    />
  )
})
