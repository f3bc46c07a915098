import { type ComponentProps, memo } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { PartCropTile } from './crop-tile'
import type { PileParts } from '../parts/pile-parts'

/**
 * Shows the current state of a brick from `PartsPageState.shownParts`. After a tap, only this tile renders
 * again, not the whole list.
 */
export const PileTile = memo(function PileTile({
  pile,
  part,
  ...tileProps
}: ComponentProps<typeof PartCropTile> & { pile: PileParts }) {
  const currentPart = useStateOf(pile, () => pile.currentPart(part))
  return <PartCropTile {...tileProps} part={currentPart ?? part} />
})
