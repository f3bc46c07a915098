import { type CSSProperties, type KeyboardEvent, type RefObject, useMemo, useState } from 'react'
import type { Box } from '../../../../core/models/brick'
import { useStateOf } from '../../../../core/use-state-of'
import { AppImage, BrickHighlight, type PhotoSize, Zoomable } from '../../../../design-system'
import { useText } from '../../../../l10n'
import { accessibleNameOf } from '../../accessible-name'
import { trySaveWithToast } from '../../try-save-with-toast'
import type { ReviewStepProps } from '../review-page'
import type { Corner } from './box-step-bloc'
import styles from './box-step.module.css'
import { type PhotoPoint, useBoxGestures } from './use-box-gestures'

const corners: readonly Corner[] = [
  ['left', 'top'],
  ['right', 'top'],
  ['left', 'bottom'],
  ['right', 'bottom'],
]

interface BoxPhotoProps extends Pick<ReviewStepProps, 'review' | 'boxes'> {
  photo: RefObject<HTMLDivElement | null>
  size: PhotoSize
  onAdd: (point: PhotoPoint) => void
}

/** Shows the photo with a box around each brick. One box at a time can be moved and resized. */
export function BoxPhoto({ photo, review, boxes, size, onAdd }: BoxPhotoProps) {
  const t = useText()
  const [zoom, setZoom] = useState(1)
  const imageUrl = useStateOf(review, (state) => state.scan!.imageUrl)
  const bricks = useStateOf(review.pile, (state) => state.bricks)
  const editedBrick = useStateOf(boxes, (state) => state.editedBrick)
  const editedBrickId = editedBrick?.partId
  const otherBoxes = useMemo(
    () => bricks.filter(({ partId }) => partId !== editedBrickId).map(({ boundingBox }) => boundingBox),
    [bricks, editedBrickId],
  )
  const gestures = useBoxGestures(photo, {
    onTap: ({ x, y }) => void trySaveWithToast(boxes.photoTapped(x, y, size)),
    onLongPress: onAdd,
    onMove: (dx, dy) => boxes.boxMoved(dx, dy),
    onCorner: (corner, dx, dy) => boxes.boxCornerMoved(corner, dx, dy),
    onEnd: () => boxes.boxReleased(),
  })

  const handleKeyDown = (event: KeyboardEvent) => {
    const offset = arrowOffsets[event.key]
    if (!offset) return
    event.preventDefault()
    if (!event.shiftKey) return boxes.boxMoved(...offset)
    boxes.boxCornerMoved(['right', 'bottom'], ...offset)
    boxes.boxReleased()
  }

  return (
    <Zoomable onZoom={setZoom} isPanDisabled={editedBrick !== null}>
      <div ref={photo} className={styles.photo} data-testid="boxStepPhoto" {...gestures}>
        <AppImage
          src={imageUrl}
          alt={t('Photo of your parts')}
          className={styles.picture}
          draggable={false}
        />
        <BrickHighlight
          variant="edit"
          boxes={otherBoxes}
          chosen={editedBrick ? [editedBrick.boundingBox] : undefined}
          zoom={zoom}
        />
        {!editedBrick &&
          bricks.map((brick) => (
            <button
              key={brick.partId}
              type="button"
              aria-label={accessibleNameOf(brick, t)}
              className={styles.box}
              style={boxStyle(brick.boundingBox, zoom)}
              onClick={() => boxes.boxChosen(brick)}
            />
          ))}
        {editedBrick && (
          <>
            <button
              ref={focusBox}
              type="button"
              aria-label={t('Arrow keys move the box; with Shift they change its size')}
              className={styles.box}
              style={boxStyle(editedBrick.boundingBox, zoom)}
              onKeyDown={handleKeyDown}
              onClick={() => void trySaveWithToast(boxes.boxConfirmed(size))}
            />
            <span className={styles.handles} style={boxStyle(editedBrick.boundingBox, zoom)}>
              {corners.map((corner) => (
                <i key={corner.join()} data-corner={corner.join()} />
              ))}
            </span>
          </>
        )}
      </div>
    </Zoomable>
  )
}

/** Movement per key press, in fractions of the photo. */
const arrowOffsets: Readonly<Record<string, readonly [dx: number, dy: number]>> = {
  ArrowLeft: [-0.01, 0],
  ArrowRight: [0.01, 0],
  ArrowUp: [0, -0.01],
  ArrowDown: [0, 0.01],
}

function focusBox(box: HTMLElement | null): void {
  box?.focus({ preventScroll: true })
}

function boxStyle({ left, top, right, bottom }: Box, zoom: number): CSSProperties {
  const style = {
    '--zoom': zoom,
    left: `${left * 100}%`,
    top: `${top * 100}%`,
    width: `${(right - left) * 100}%`,
    height: `${(bottom - top) * 100}%`,
  }
  return style as CSSProperties
}
