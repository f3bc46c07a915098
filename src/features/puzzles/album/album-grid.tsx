import { type CSSProperties, type Ref, useState } from 'react'
import type { PuzzleItem } from '../../../core/models/puzzle'
import { AppImage, Pressable, Silhouette, useVisibility } from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import styles from './albums.module.css'

interface AlbumGridProps {
  puzzles: readonly PuzzleItem[]
  /** Colours for a black background, as on the reveal page. */
  isDark?: boolean
  /** New figurines drop into their slots when they become visible. */
  isNew?: (puzzle: PuzzleItem) => boolean
  /** The figurine that has just been revealed. `hasLanded`: whether it has reached its slot. */
  revealed?: { readonly id: string; readonly hasLanded: boolean }
  onOpen?: (puzzle: PuzzleItem) => void
  ref?: Ref<HTMLUListElement>
}

/**
 * Shows the solved figurines of a deck, and the silhouettes of the others. Four puzzles form two rows, as in
 * the deck.
 */
export function AlbumGrid({ puzzles, isDark, isNew, revealed, onOpen, ref }: AlbumGridProps) {
  const columns = puzzles.length === 4 ? 2 : 3
  return (
    <ul
      ref={ref}
      className={styles.grid}
      data-dark={isDark || undefined}
      style={{ '--columns': columns } as CSSProperties}
    >
      {puzzles.map((puzzle) => (
        <li key={puzzle.id}>
          <AlbumCard
            puzzle={puzzle}
            isDark={isDark}
            isNew={isNew?.(puzzle) ?? false}
            revealed={puzzle.id === revealed?.id ? revealed : undefined}
            onOpen={onOpen}
          />
        </li>
      ))}
    </ul>
  )
}

interface AlbumCardProps {
  puzzle: PuzzleItem
  isDark?: boolean
  isNew: boolean
  revealed?: { readonly hasLanded: boolean }
  onOpen?: (puzzle: PuzzleItem) => void
}

function AlbumCard({ puzzle, isDark, isNew, revealed, onOpen }: AlbumCardProps) {
  const t = useText()
  const { imageUrl, name, rarity, progress } = puzzle
  const isSolved = progress === 'solved'
  const [hasBeenSeen, setHasBeenSeen] = useState(!isNew)
  const card = useVisibility<HTMLButtonElement>({ threshold: 0.6, onShown: () => setHasBeenSeen(true) })
  return (
    <Pressable
      ref={card}
      className={styles.card}
      data-revealed={revealed && (revealed.hasLanded ? 'landed' : 'flying')}
      data-testid={isSolved ? 'pzlCollectionItemSolved' : 'pzlCollectionItemHidden'}
      disabled={!isSolved || !onOpen}
      aria-label={isSolved ? name : '?'}
      onClick={() => onOpen?.(puzzle)}
    >
      <Silhouette src={imageUrl} shade={isDark ? 0.18 : 0.86} className={styles.shape} />
      {isSolved && (
        <span className={styles.figure} data-shown={hasBeenSeen || undefined}>
          <AppImage src={imageUrl} alt="" className={styles.picture} />
        </span>
      )}
      {isSolved && rarity && (
        <span className={styles.rarity} style={{ background: rarity.color }}>
          {catalogueName(t, rarity.name)}
        </span>
      )}
    </Pressable>
  )
}
