import type { PuzzleItem } from '../../../core/models/puzzle'
import { AppImage } from '../../../design-system'
import { catalogueName, useText } from '../../../l10n'
import styles from './puzzle-card.module.css'

/** Front of a solved card, with the figurine. Its text and picture scale with the card. */
export function PuzzleFace({ puzzle: { imageUrl, name, number, rarity } }: { puzzle: PuzzleItem }) {
  const t = useText()
  return (
    <span className={styles.face}>
      <span className={styles.head}>
        <span
          className={styles.rarity}
          style={{ color: rarity?.color }}
          data-testid="pzlFeedPuzzleCardRarityIcon"
        >
          {rarity && catalogueName(t, rarity.name)}
        </span>
        <span className={styles.number}>#{number}</span>
      </span>
      {/* Decoded synchronously, so that the picture is visible as soon as the card has flipped. */}
      <AppImage src={imageUrl} alt="" decoding="sync" className={styles.figure} />
      <span className={styles.name}>{name}</span>
    </span>
  )
}
