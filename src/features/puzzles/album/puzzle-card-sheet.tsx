import { type PointerEvent, useRef, useState } from 'react'
import type { PuzzleItem } from '../../../core/models/puzzle'
import { AppImage, Flip, PinchZoom, Thumbnail } from '../../../design-system'
import { useText } from '../../../l10n'
import { PuzzleFace } from '../card/puzzle-face'
import styles from './albums.module.css'

/** In pixels, until a finger that is drawn sideways turns the card. */
const minSwipePx = 40

/** Content of the sheet of one card: the figurine on its front, the user's own build on its back. */
export function PuzzleCardSheet({ puzzle }: { puzzle: PuzzleItem }) {
  const t = useText()
  const [isTurned, setTurned] = useState(false)
  const start = useRef(0)
  const hasBack = puzzle.solutionImageUrl !== ''
  const swipe = {
    onPointerDown: ({ clientX }: PointerEvent) => void (start.current = clientX),
    onPointerUp: ({ clientX }: PointerEvent) => {
      const way = clientX - start.current
      if (hasBack && Math.abs(way) > minSwipePx) setTurned(way < 0)
    },
    // A second finger has come, to look closer.
    onPointerCancel: () => void (start.current = NaN),
  }
  return (
    <div className={styles.sheet} {...swipe}>
      <Flip
        isFlipped={isTurned}
        front={<PuzzleFace puzzle={puzzle} />}
        back={
          <PinchZoom>
            <AppImage
              src={puzzle.solutionImageUrl}
              alt={t('Your build')}
              fit="cover"
              className={styles.build}
            />
          </PinchZoom>
        }
      />
      {hasBack && (
        <Thumbnail
          label={isTurned ? puzzle.name : t('Your build')}
          shape="square"
          className={styles.turn}
          onTap={() => setTurned(!isTurned)}
        >
          <AppImage
            src={isTurned ? puzzle.imageUrl : puzzle.solutionImageUrl}
            alt=""
            fit={isTurned ? 'contain' : 'cover'}
          />
        </Thumbnail>
      )}
    </div>
  )
}
