import { type ReactNode, useState } from 'react'
import type { PuzzleItem } from '../../../core/models/puzzle'
import { useStateOf } from '../../../core/use-state-of'
import {
  Icon,
  openSheet,
  Pressable,
  PrimaryButton,
  Silhouette,
  TileReveal,
  useCountdown,
} from '../../../design-system'
import { getText, useText } from '../../../l10n'
import { soundFeedback } from '../../../platform/sound-feedback'
import styles from './hints.module.css'
import type { PlayedPuzzle, PuzzleScreenBloc } from './puzzle-bloc'
import { nextHint, type PuzzleHint } from './puzzle-hints'

interface HintsProps {
  game: PuzzleScreenBloc
  puzzle: PlayedPuzzle
  /**
   * Whether the solving step is visible. When it appears for the first time, the countdown to the first hint
   * starts.
   */
  isBuilding: boolean
}

/** Shows what the opened hints reveal, and a button for the next hint. */
export function Hints({ game, puzzle: { item, hints }, isBuilding }: HintsProps) {
  const t = useText()
  const [hasStartedBuilding, setHasStartedBuilding] = useState(isBuilding)
  if (isBuilding && !hasStartedBuilding) setHasStartedBuilding(true)
  const next = nextHint(hints)
  const { bitsOpenedIndexes } = hints.BITS
  const openHint = ({ hintType }: PuzzleHint) => {
    if (hintType === 'BITS')
      return openHintSheet(t('Hint 2: Bits and pieces'), <TileChoice game={game} item={item} />)
    openHintSheet(t('Hint 1: Silhouette'), <Silhouette src={item.imageUrl} className={styles.silhouette} />)
    game.hintUsed(hintType)
  }
  return (
    <div className={styles.hints}>
      {(hints.SILHOUETTE.isUsed || bitsOpenedIndexes.length > 0) && (
        <div className={styles.figure}>
          <Silhouette src={item.imageUrl} className={styles.silhouette} />
          {bitsOpenedIndexes.length > 0 && (
            <div className={styles.openedTiles}>
              <TileReveal src={item.imageUrl} tiles={bitsOpenedIndexes} />
            </div>
          )}
        </div>
      )}
      <p className={styles.name}>{item.name}</p>
      {next && hasStartedBuilding && (
        <HintRow key={next.hintType} game={game} hint={next} onTap={() => openHint(next)} />
      )}
    </div>
  )
}

interface HintRowProps {
  game: PuzzleScreenBloc
  hint: PuzzleHint
  onTap: () => void
}

function HintRow({ game, hint, onTap }: HintRowProps) {
  const t = useText()
  const { hintType } = hint
  const [seconds] = useState(() => game.secondsUntilAvailable(hint))
  const [isWaiting, setWaiting] = useState(seconds > 0)
  const secondsLeft = useCountdown(seconds, () => setWaiting(false))
  return (
    <Pressable className={styles.row} disabled={isWaiting} data-testid={`hint-${hintType}`} onClick={onTap}>
      <Icon name="bulb-m-slim" />
      {hintType === 'SILHOUETTE' ? t('Show silhouette') : t('Reveal little bits')}
      {isWaiting && (
        <span className={styles.wait}>
          <Icon name="hourglass-S-slim" />
          <span className={styles.seconds}>{secondsLeft}</span>
        </span>
      )}
    </Pressable>
  )
}

function openHintSheet(title: string, content: ReactNode): void {
  void openSheet(
    (close) => (
      <div className={styles.sheet}>
        <h2 className={styles.title}>{title}</h2>
        <div className={styles.stage}>{content}</div>
        <PrimaryButton wide size="m" tone="white" onClick={() => close()}>
          {getText()('Got it')}
        </PrimaryButton>
      </div>
    ),
    { label: title, background: 'grey' },
  )
}

const tileIndexes = Array.from({ length: 16 }, (_, index) => index)

/** Lets the user choose which tiles of the picture to reveal. */
function TileChoice({ game, item }: { game: PuzzleScreenBloc; item: PuzzleItem }) {
  const t = useText()
  const hint = useStateOf(game, ({ data }) => data?.hints.BITS)
  const openedTiles = hint?.bitsOpenedIndexes ?? []
  const tilesLeft = (hint?.bitsTotalCount ?? 0) - openedTiles.length
  return (
    <>
      <div className={styles.board} data-done={tilesLeft <= 0 || undefined}>
        <Silhouette src={item.imageUrl} className={styles.silhouette} />
        <div className={styles.openedTiles}>
          <TileReveal src={item.imageUrl} tiles={openedTiles} />
        </div>
        <div className={styles.grid}>
          {tileIndexes.map((tile) => (
            <button
              key={tile}
              type="button"
              aria-label={`${t('Tap to reveal a part')} ${tile + 1}`}
              disabled={tilesLeft <= 0 || openedTiles.includes(tile)}
              onClick={() => {
                soundFeedback.playHapticFeedback('mediumImpact')
                game.tileOpened(tile)
              }}
            />
          ))}
        </div>
      </div>
      <p className={styles.prompt}>
        {tilesLeft > 0 ? (
          <>
            <strong>{t('Tap to reveal a part')}</strong>
            {t('moreToReveal', { count: tilesLeft })}
          </>
        ) : (
          t('The rest is mystery')
        )}
      </p>
    </>
  )
}
