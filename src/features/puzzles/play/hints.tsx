import { useState } from 'react'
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
import { useText } from '../../../l10n'
import { soundFeedback } from '../../../platform/sound-feedback'
import styles from './hints.module.css'
import type { PlayedPuzzle, PuzzleScreenBloc } from './puzzle-bloc'
import { nextHint, type PuzzleHint } from './puzzle-hints'

interface HintsProps {
  game: PuzzleScreenBloc
  puzzle: PlayedPuzzle
  /** The wait for the next hint begins once the user builds. */
  isBuilding: boolean
}

/** What is known of the figurine, and the way to know more. */
export function Hints({ game, puzzle: { item, hints }, isBuilding }: HintsProps) {
  const t = useText()
  const [hasBegun, setBegun] = useState(isBuilding)
  if (isBuilding && !hasBegun) setBegun(true)
  const next = nextHint(hints)
  const { bitsOpenedIndexes } = hints.BITS
  const open = async ({ hintType }: PuzzleHint) => {
    if (hintType === 'BITS') {
      await openSheet((close) => <BitsHint game={game} item={item} onClose={close} />, {
        label: t('Hint 2: Bits and pieces'),
        background: 'grey',
      })
      return
    }
    const closed = openSheet((close) => <SilhouetteHint item={item} onClose={close} />, {
      label: t('Hint 1: Silhouette'),
      background: 'grey',
    })
    game.hintUsed(hintType)
    await closed
  }
  return (
    <div className={styles.hints}>
      {(hints.SILHOUETTE.isUsed || bitsOpenedIndexes.length > 0) && (
        <div className={styles.figure}>
          <Silhouette src={item.imageUrl} className={styles.silhouette} />
          {bitsOpenedIndexes.length > 0 && (
            <div className={styles.bits}>
              <TileReveal src={item.imageUrl} tiles={bitsOpenedIndexes} />
            </div>
          )}
        </div>
      )}
      <p className={styles.name}>{item.name}</p>
      {next && hasBegun && (
        <HintRow key={next.hintType} game={game} hint={next} onTap={() => void open(next)} />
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
  const left = useCountdown(seconds, () => setWaiting(false))
  return (
    <Pressable className={styles.row} disabled={isWaiting} data-testid={`hint-${hintType}`} onClick={onTap}>
      <Icon name="bulb-m-slim" />
      {hintType === 'SILHOUETTE' ? t('Show silhouette') : t('Reveal little bits')}
      {isWaiting && (
        <span className={styles.wait}>
          <Icon name="hourglass-S-slim" />
          <span className={styles.seconds}>{left}</span>
        </span>
      )}
    </Pressable>
  )
}

function SilhouetteHint({ item, onClose }: { item: PuzzleItem; onClose: () => void }) {
  const t = useText()
  return (
    <div className={styles.sheet}>
      <h2 className={styles.title}>{t('Hint 1: Silhouette')}</h2>
      <div className={styles.stage}>
        <Silhouette src={item.imageUrl} className={styles.silhouette} />
      </div>
      <PrimaryButton wide size="m" tone="white" onClick={onClose}>
        {t('Got it')}
      </PrimaryButton>
    </div>
  )
}

const bits = Array.from({ length: 16 }, (_, bit) => bit)

/** The user chooses which bits of the picture to see. */
function BitsHint({
  game,
  item,
  onClose,
}: {
  game: PuzzleScreenBloc
  item: PuzzleItem
  onClose: () => void
}) {
  const t = useText()
  const hint = useStateOf(game, ({ data }) => data?.hints.BITS)
  const open = hint?.bitsOpenedIndexes ?? []
  const left = (hint?.bitsTotalCount ?? 0) - open.length
  return (
    <div className={styles.sheet}>
      <h2 className={styles.title}>{t('Hint 2: Bits and pieces')}</h2>
      <div className={styles.stage}>
        <div className={styles.board} data-done={left <= 0 || undefined}>
          <Silhouette src={item.imageUrl} className={styles.silhouette} />
          <div className={styles.bits}>
            <TileReveal src={item.imageUrl} tiles={open} />
          </div>
          <div className={styles.tiles}>
            {bits.map((bit) => (
              <button
                key={bit}
                type="button"
                aria-label={`${t('Tap to reveal a part')} ${bit + 1}`}
                disabled={left <= 0 || open.includes(bit)}
                onClick={() => {
                  soundFeedback.playHapticFeedback('mediumImpact')
                  game.bitOpened(bit)
                }}
              />
            ))}
          </div>
        </div>
        <p className={styles.call}>
          {left > 0 ? (
            <>
              <strong>{t('Tap to reveal a part')}</strong>
              {t('moreToReveal', { count: left })}
            </>
          ) : (
            t('The rest is mystery')
          )}
        </p>
      </div>
      <PrimaryButton wide size="m" tone="white" onClick={onClose}>
        {t('Got it')}
      </PrimaryButton>
    </div>
  )
}
