import { useCallback, useMemo } from 'react'
import type { PilePart } from '../../../../core/models/pile-part'
import { useStateOf } from '../../../../core/use-state-of'
import { useText } from '../../../../l10n'
import { openColourMenu } from '../../colours/colour-menu'
import { TransparencyIcon } from '../../colours/transparency'
import { colourOf } from '../../parts/part-filter'
import { trySaveWithToast } from '../../try-save-with-toast'
import { PartCropTile } from '../../tiles/crop-tile'
import { type PartSection, PartSections } from '../../tiles/part-sections'
import type { ReviewBloc } from '../review-bloc'
import styles from './colour-step.module.css'

/** Lets the user select another colour for some bricks. */
export async function changeColour(review: ReviewBloc, parts: readonly PilePart[]): Promise<void> {
  const choice = await openColourMenu(review.state.scan!.imageUrl, parts, review.services.scans.colours)
  if (choice) await trySaveWithToast(review.partsColored(parts, choice))
}

/** Shows the bricks of the selected colour, with opaque and transparent ones in separate sections. */
export function ColourSections({ review }: { review: ReviewBloc }) {
  const t = useText()
  const photo = useStateOf(review, ({ scan }) => scan!.imageUrl)
  const parts = useStateOf(review.pile, (state) => state.parts)
  const chosenColour = useStateOf(review, ({ selectedColor }) => selectedColor)
  const picked = useStateOf(review, (state) => state.picked)

  const sections = useMemo(
    () =>
      [false, true].flatMap((isTransparent): PartSection[] => {
        const sectionParts = parts.filter(
          (part) => colourOf(part) === chosenColour && part.isTransparent === isTransparent,
        )
        const heading = (
          <h2 className={styles.heading}>
            <TransparencyIcon filter={isTransparent ? 'transparent' : 'opaque'} />
            {isTransparent ? t('Transparent') : t('Opaque')}
          </h2>
        )
        const key = isTransparent ? 'Transparent' : 'Opaque'
        return sectionParts.length > 0 ? [{ key, heading, parts: sectionParts }] : []
      }),
    [parts, chosenColour, t],
  )
  const togglePicked = useCallback((part: PilePart) => review.selectionToggled(part), [review])
  const handleTap = useCallback(
    (part: PilePart) => (review.state.picked ? togglePicked(part) : void changeColour(review, [part])),
    [review, togglePicked],
  )
  const renderPart = useCallback(
    (part: PilePart, index: number, { key }: PartSection) => (
      <PartCropTile
        photo={photo}
        part={part}
        isPicked={picked ? picked.has(part.partId) : undefined}
        onTap={handleTap}
        onLongPress={togglePicked}
        testId={`pmScanEditColor${key}Item_${index}`}
      />
    ),
    [photo, picked, handleTap, togglePicked],
  )
  return <PartSections sections={sections}>{renderPart}</PartSections>
}
