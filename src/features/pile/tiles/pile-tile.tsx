import { type ComponentProps, memo } from 'react'
import { useStateOf } from '../../../core/use-state-of'
import { PartCropTile } from './crop-tile'
import type { PileParts } from '../parts/pile-parts'

/** A brick in the place that it had when its page was sorted, as it is by now. A tap draws this one anew, not the pile. */
export const PileTile = memo(function PileTile({
  pile,
  part,
  ...tileProps
}: ComponentProps<typeof PartCropTile> & { pile: PileParts }) {
  const currentPart = useStateOf(pile, () => pile.currentPart(part))
  return <PartCropTile {...tileProps} part={currentPart ?? part} />
})
