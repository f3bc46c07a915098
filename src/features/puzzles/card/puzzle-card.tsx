import type { PointerEvent } from 'react'
import type { PuzzleItem } from '../../../core/models/puzzle'
import { AppImage, Flip, Icon, Pressable, useReplay } from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import { PuzzleFace } from './puzzle-face'
import styles from './puzzle-card.module.css'

interface PuzzleCardProps {
  puzzle: PuzzleItem
  /** Locked cards are pale and can't be opened until the first puzzle is solved. */
  isLocked?: boolean
  /** Invites a new user to open the first card. */
  isWiggling?: boolean
  onTap: () => void
}

/** A card of the deck. It lies face down, showing loose bricks, and flips when the puzzle is solved. */
export function PuzzleCard({ puzzle, isLocked, isWiggling = false, onTap }: PuzzleCardProps) {
  const card = useReplay<HTMLDivElement>('wiggle', isWiggling)
  const isSolved = puzzle.progress === 'solved'
  return (
    <div ref={card} data-testid="pzlFeedPuzzleCard">
      <Pressable
        className={styles.card}
        aria-label={isSolved ? puzzle.name : `#${puzzle.number}`}
        disabled={isLocked}
        data-testid={isSolved ? 'pzlFeedPuzzleFace' : 'scanAndBuildPuzzleBack'}
        onPointerDown={updatePointerPosition}
        onPointerMove={updatePointerPosition}
        onClick={onTap}
      >
        <Flip
          isFlipped={isSolved}
          front={<CardBack puzzle={puzzle} isLocked={isLocked} />}
          back={<PuzzleFace puzzle={puzzle} />}
        />
      </Pressable>
    </div>
  )
}

/** Passes the finger's position to the styles, which tilt the card and place its reflection. */
function updatePointerPosition({ currentTarget: card, clientX, clientY }: PointerEvent<HTMLElement>) {
  const { left, top, width, height } = card.getBoundingClientRect()
  card.style.setProperty('--x', String((clientX - left) / width))
  card.style.setProperty('--y', String((clientY - top) / height))
}

function CardBack({ puzzle, isLocked }: { puzzle: PuzzleItem; isLocked?: boolean }) {
  const t = useText()
  const { back, rarity } = puzzle
  return (
    <span className={styles.back}>
      <AppImage
        src={isLocked ? back.inactiveImageUrl : back.activeImageUrl}
        alt=""
        fit="cover"
        decoding="sync"
        className={styles.picture}
      />
      {isLocked ? (
        <span className={styles.lock} data-testid="pzlFeedLockIcon">
          <Icon name="lock_ic" size={20} />
        </span>
      ) : (
        rarity && (
          <span className={styles.chip} style={{ color: rarity.color }}>
            {catalogueName(t, rarity.name)}
          </span>
        )
      )}
    </span>
  )
}
