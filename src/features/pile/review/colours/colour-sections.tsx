import { useCallback, useMemo } from 'react'
import type { Brick } from '../../../../core/models/brick'
import { useStateOf } from '../../../../core/use-state-of'
import { useText } from '../../../../l10n'
import { openColourMenu } from '../../colours/colour-menu'
import { TransparencyIcon } from '../../colours/transparency'
import { colourOf } from '../../bricks/brick-filter'
import { trySaveWithToast } from '../../try-save-with-toast'
import { BrickTile } from '../../tiles/brick-tile'
import { type BrickSection, BrickSections } from '../../tiles/brick-sections'
import type { ReviewBloc } from '../review-bloc'
import styles from './colour-step.module.css'

/** Lets the user select another colour for some bricks. */
export async function changeColour(review: ReviewBloc, bricks: readonly Brick[]): Promise<void> {
  const choice = await openColourMenu(review.state.scan!.imageUrl, bricks, review.services.scans.colours)
  if (choice) await trySaveWithToast(review.bricksColored(bricks, choice))
}

/** Shows the bricks of the selected colour, with opaque and transparent ones in separate sections. */
export function ColourSections({ review }: { review: ReviewBloc }) {
  const t = useText()
  const photo = useStateOf(review, ({ scan }) => scan!.imageUrl)
  const bricks = useStateOf(review.pile, (state) => state.bricks)
  const chosenColour = useStateOf(review, ({ selectedColor }) => selectedColor)
  const picked = useStateOf(review, (state) => state.picked)

  const sections = useMemo(
    () =>
      [false, true].flatMap((isTransparent): BrickSection[] => {
        const sectionBricks = bricks.filter(
          (brick) => colourOf(brick) === chosenColour && brick.isTransparent === isTransparent,
        )
        const heading = (
          <h2 className={styles.heading}>
            <TransparencyIcon filter={isTransparent ? 'transparent' : 'opaque'} />
            {isTransparent ? t('Transparent') : t('Opaque')}
          </h2>
        )
        const key = isTransparent ? 'Transparent' : 'Opaque'
        return sectionBricks.length > 0 ? [{ key, heading, bricks: sectionBricks }] : []
      }),
    [bricks, chosenColour, t],
  )
  const togglePicked = useCallback((brick: Brick) => review.selectionToggled(brick), [review])
  const handleTap = useCallback(
    (brick: Brick) => (review.state.picked ? togglePicked(brick) : void changeColour(review, [brick])),
    [review, togglePicked],
  )
  const renderBrick = useCallback(
    (brick: Brick, index: number, { key }: BrickSection) => (
      <BrickTile
        photo={photo}
        brick={brick}
        isPicked={picked ? picked.has(brick.partId) : undefined}
        onTap={handleTap}
        onLongPress={togglePicked}
        testId={`pmScanEditColor${key}Item_${index}`}
      />
    ),
    [photo, picked, handleTap, togglePicked],
  )
  return <BrickSections sections={sections}>{renderBrick}</BrickSections>
}
