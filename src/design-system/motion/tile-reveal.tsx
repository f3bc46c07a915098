import { useId } from 'react'
import styles from './tile-reveal.module.css'

interface TileRevealProps {
  src: string
  /** Indexes of the visible tiles, from 0 to 15, row by row. */
  tiles: readonly number[]
}

const tilesPerSide = 4
// Tiles overlap slightly, so that no gaps are visible between them.
const tileSize = 1 / tilesPerSide + 0.002

/** Picture that is revealed tile by tile. Hidden tiles are transparent. */
export function TileReveal({ src, tiles }: TileRevealProps) {
  const id = useId()
  return (
    <>
      <svg className={styles.clip} aria-hidden>
        <clipPath id={id} clipPathUnits="objectBoundingBox">
          {Array.from({ length: tilesPerSide * tilesPerSide }, (_, tile) => {
            const x = (tile % tilesPerSide) / tilesPerSide
            const y = Math.floor(tile / tilesPerSide) / tilesPerSide
            return (
              <rect
                key={tile}
                {...{ x, y }}
                width={tileSize}
                height={tileSize}
                className={tiles.includes(tile) ? `${styles.tile} ${styles.open}` : styles.tile}
                style={{ transformOrigin: `${x + tileSize / 2}px ${y + tileSize / 2}px` }}
              />
            )
          })}
        </clipPath>
      </svg>
      <img
        className={styles.picture}
        src={src}
        alt=""
        style={{ clipPath: `url(#${id})` }}
        draggable={false}
      />
    </>
  )
}
