import { type PointerEvent, useRef, useState } from 'react'
import type { PuzzleItem } from '../../../core/models/puzzle'
import { AppImage, Flip, PinchZoom, Thumbnail } from '../../../design-system'
import { useText } from '../../../l10n'
import { PuzzleFace } from '../card/puzzle-face'
import styles from './albums.module.css'

/** Minimum length of a horizontal swipe that flips the card. */
const minSwipePx = 40

/** Sheet of one solved card: the figurine is on the front, a photo of the user's build on the back. */
export function PuzzleCardSheet({ puzzle }: { puzzle: PuzzleItem }) {
  const t = useText()
  const [isFlipped, setFlipped] = useState(false)
  const startX = useRef(0)
  const hasBack = puzzle.solutionImageUrl !== ''
  const swipeHandlers = {
    onPointerDown: ({ clientX }: PointerEvent) => void (startX.current = clientX),
    onPointerUp: ({ clientX }: PointerEvent) => {
      const distancePx = clientX - startX.current
      if (hasBack && Math.abs(distancePx) > minSwipePx) setFlipped(distancePx < 0)
    },
    // Sent when the user starts to zoom the photo with two fingers, which is no swipe.
    onPointerCancel: () => void (startX.current = NaN),
  }
  return (
    <div className={styles.sheet} {...swipeHandlers}>
      <Flip
        isFlipped={isFlipped}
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
          label={isFlipped ? puzzle.name : t('Your build')}
          shape="square"
          className={styles.flip}
          onTap={() => setFlipped(!isFlipped)}
        >
          <AppImage
            src={isFlipped ? puzzle.imageUrl : puzzle.solutionImageUrl}
            alt=""
            fit={isFlipped ? 'contain' : 'cover'}
          />
        </Thumbnail>
      )}
    </div>
  )
}
