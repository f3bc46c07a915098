import { useMemo, useState } from 'react'
import type { SettingsBloc, SettingsState } from '../../../core/settings/settings-bloc'
import { useStateOf } from '../../../core/use-state-of'
import {
  AppImage,
  HintBubble,
  Icon,
  BrickHighlight,
  PartTile,
  Pressable,
  Zoomable,
} from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import { type PlayedPuzzle, brickBoxesOf, type PuzzleScreenBloc } from './puzzle-bloc'
import styles from './puzzle-page.module.css'

interface PickingStepProps {
  game: PuzzleScreenBloc
  puzzle: PlayedPuzzle
  isShown: boolean
  /**
   * Settings that remember which tips were dismissed. Only given for the user's first puzzle, which shows the
   * tips.
   */
  tips?: SettingsBloc
}

/** First step: find the bricks in the photo of the pile. */
export function PickingStep({ game, puzzle, isShown, tips }: PickingStepProps) {
  const t = useText()
  const { parts, scanPhoto } = puzzle
  const [selectedPartNumber, setSelectedPartNumber] = useState(parts[0]?.partNumber ?? '')
  const [zoom, setZoom] = useState(1)
  const boxes = useMemo(() => brickBoxesOf(puzzle, selectedPartNumber), [puzzle, selectedPartNumber])
  const dismissMapTip = () => {
    if (tips && isMapTipDue(tips.state)) tips.dismissPuzzleTooltip('puzzleMap')
  }
  return (
    <div className={styles.step} data-shown={isShown || undefined} inert={!isShown}>
      <div className={styles.scan} onPointerDown={dismissMapTip}>
        {scanPhoto ? (
          <div className={styles.view} style={{ aspectRatio: scanPhoto.width / scanPhoto.height }}>
            <Zoomable onZoom={setZoom}>
              <div className={styles.photo} style={{ aspectRatio: scanPhoto.width / scanPhoto.height }}>
                <AppImage src={scanPhoto.imageUrl} alt={t('Photo of your parts')} placeholder />
                <BrickHighlight variant="map" boxes={boxes} zoom={zoom} />
              </div>
            </Zoomable>
          </div>
        ) : (
          <AppImage
            src={parts.find(({ partNumber }) => partNumber === selectedPartNumber)?.imageUrl}
            alt=""
            className={styles.partPicture}
          />
        )}
        {tips && <MapTip tips={tips} />}
      </div>
      <footer className={styles.panel}>
        {tips && <BrickTip tips={tips} />}
        <div className={styles.panelHead}>
          <h1>{t('Pick these bricks in any colour')}</h1>
          <Pressable
            className={styles.done}
            data-testid="pzlBuilderDoneButton"
            onClick={() => game.stepChanged('solving')}
          >
            {t('Done')}
            <Icon name="arrow-right-m-cutted" />
          </Pressable>
        </div>
        <div className={styles.parts}>
          {parts.map(({ partNumber, name, imageUrl, quantity }) => (
            <PartTile
              key={partNumber}
              name={catalogueName(t, name) || partNumber}
              picture={imageUrl}
              caption={`×${quantity}`}
              chosen={selectedPartNumber === partNumber}
              onTap={() => {
                setSelectedPartNumber(partNumber)
                if (tips?.state.puzzleTooltips.puzzleItem) tips.dismissPuzzleTooltip('puzzleItem')
              }}
            />
          ))}
        </div>
      </footer>
    </div>
  )
}

function BrickTip({ tips }: { tips: SettingsBloc }) {
  const t = useText()
  const isVisible = useStateOf(tips, ({ puzzleTooltips }) => puzzleTooltips.puzzleItem)
  return (
    <HintBubble
      className={styles.tip}
      arrowLeftPx={88}
      text={t('Tap on a brick to highlight it on the scan')}
      visible={isVisible}
      onTap={() => tips.dismissPuzzleTooltip('puzzleItem')}
    />
  )
}

/** The tip about zooming appears after the one about the bricks has been dismissed. */
function isMapTipDue({ puzzleTooltips: tooltips }: SettingsState): boolean {
  return tooltips.puzzleMap && !tooltips.puzzleItem
}

function MapTip({ tips }: { tips: SettingsBloc }) {
  const t = useText()
  const isVisible = useStateOf(tips, isMapTipDue)
  return (
    <HintBubble
      className={styles.mapTip}
      text={t('Pinch to zoom\nin or out')}
      visible={isVisible}
      onTap={() => tips.dismissPuzzleTooltip('puzzleMap')}
    />
  )
}
