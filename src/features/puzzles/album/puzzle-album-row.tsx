import type { PuzzleCollection, PuzzleItem } from '../../../core/models/puzzle'
import { Icon, openSheet } from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import { AlbumGrid } from './album-grid'
import styles from './albums.module.css'
import { PuzzleCardSheet } from './puzzle-card-sheet'

interface PuzzleAlbumRowProps {
  album: PuzzleCollection
  /** Whether the album belongs to the current user, who sees which cards are new and can open them. */
  isOwn: boolean
}

/** The album of one deck, as a row in a profile. */
export function PuzzleAlbumRow({ album: { name, puzzles }, isOwn }: PuzzleAlbumRowProps) {
  const t = useText()
  const solved = puzzles.filter(({ progress }) => progress === 'solved')
  const newCount = isOwn ? solved.filter(isNew).length : 0
  return (
    <section className={styles.album}>
      <h2 className={styles.head}>
        {/* The space at the start belongs to the test id. */}
        <span data-testid=" pzlCollectionThemeTitle">{catalogueName(t, name)}</span>
        {newCount > 0 && <span className={styles.new}> +{newCount}</span>}
        {solved.length === puzzles.length && <Icon name="album-done" />}
        <span className={styles.count} data-testid="pzlCollectionProgressCountText">
          {solved.length}/{puzzles.length}
        </span>
      </h2>
      <AlbumGrid
        puzzles={puzzles}
        isNew={isOwn ? isNew : undefined}
        onOpen={
          isOwn
            ? (puzzle) => void openSheet(() => <PuzzleCardSheet puzzle={puzzle} />, { label: puzzle.name })
            : undefined
        }
      />
    </section>
  )
}

function isNew({ progress, isViewed }: PuzzleItem): boolean {
  return progress === 'solved' && !isViewed
}
