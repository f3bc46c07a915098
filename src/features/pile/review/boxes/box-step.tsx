import { type CSSProperties, useMemo, useRef, useState } from 'react'
import type { Box } from '../../../../core/models/pile-part'
import { useStateOf } from '../../../../core/use-state-of'
import {
  AppImage,
  Foot,
  FrostedButton,
  PartHighlight,
  PrimaryButton,
  usePhotoSize,
  Zoomable,
} from '../../../../design-system'
import { brickName, useText } from '../../../../l10n'
import { soundFeedback } from '../../../../platform/sound-feedback'
import { tellIfLost } from '../../part-menu/change-part'
import type { Corner } from './box-step-bloc'
import styles from './box-step.module.css'
import { HintPanel } from '../hint-panel'
import { HelpPill, ReviewBar } from '../review-bar'
import type { ReviewStepProps } from '../review-page'
import { type PhotoPoint, useBoxGestures } from './use-box-gestures'

const corners: readonly Corner[] = [
  ['left', 'top'],
  ['right', 'top'],
  ['left', 'bottom'],
  ['right', 'bottom'],
]

/** First step of a review: has every brick its box? */
export function BoxStepPage({ review, boxes, hints, onBack, onClose }: ReviewStepProps) {
  const t = useText()
  const view = useRef<HTMLDivElement>(null)
  const photo = useRef<HTMLDivElement>(null)
  const [zoom, setZoom] = useState(1)
  const { id: scanId, imageUrl } = useStateOf(review, (state) => state.scan)!
  const size = usePhotoSize(imageUrl)
  const parts = useStateOf(review.pile, (state) => state.parts)
  const drawn = useStateOf(boxes, (state) => state.drawn)
  const isHelping = useStateOf(hints, ({ isOpen }) => isOpen)
  const drawnId = drawn?.partId
  const others = useMemo(
    () => parts.filter(({ partId }) => partId !== drawnId).map(({ boundingBox }) => boundingBox),
    [parts, drawnId],
  )

  const tap = ({ x, y }: PhotoPoint) => {
    const saving = boxes.photoTapped(x, y, size)
    if (saving) void tellIfLost(saving)
  }
  const add = ({ x, y }: PhotoPoint) => {
    soundFeedback.playHapticFeedback('mediumImpact')
    boxes.boxAdded(x, y, scanId, size)
  }
  const gestures = useBoxGestures(photo, {
    onTap: tap,
    onLongPress: add,
    onMove: (dx, dy) => boxes.boxMoved(dx, dy),
    onCorner: (corner, dx, dy) => boxes.boxCornerMoved(corner, dx, dy),
    onEnd: () => boxes.boxReleased(),
  })

  /** In the middle of what can be seen of the photo. */
  const addInMiddle = () => {
    const seen = view.current!.getBoundingClientRect()
    const whole = photo.current!.getBoundingClientRect()
    add({
      x: (seen.left + seen.width / 2 - whole.left) / whole.width,
      y: (seen.top + seen.height / 2 - whole.top) / whole.height,
    })
  }

  return (
    <div className={styles.page}>
      <ReviewBar title={t('Bounding boxes')} onBack={onBack}>
        <HelpPill onTap={() => hints.hintRequested()} />
      </ReviewBar>
      <HintPanel isOpen={isHelping} onClose={() => hints.hintClosed()}>
        <p>{t('Every brick should have a surrounding box')}</p>
      </HintPanel>

      <div className={styles.place}>
        <div
          ref={view}
          className={styles.view}
          style={{ '--ratio': size.width / size.height } as CSSProperties}
        >
          <Zoomable onZoom={setZoom} isHeld={drawn !== null}>
            <div ref={photo} className={styles.photo} data-testid="boxStepPhoto" {...gestures}>
              <AppImage
                src={imageUrl}
                alt={t('Photo of your parts')}
                className={styles.picture}
                draggable={false}
              />
              <PartHighlight
                look="edit"
                boxes={others}
                chosen={drawn ? [drawn.boundingBox] : undefined}
                zoom={zoom}
              />
              {!drawn &&
                parts.map((part) => (
                  <button
                    key={part.partId}
                    type="button"
                    aria-label={brickName(t, part.partName) || t('Unknown')}
                    className={styles.box}
                    style={placeOf(part.boundingBox, zoom)}
                    onClick={() => boxes.boxChosen(part)}
                  />
                ))}
              {drawn && (
                <span className={styles.handles} style={placeOf(drawn.boundingBox, zoom)}>
                  {corners.map((corner) => (
                    <i key={corner.join()} data-corner={corner.join()} />
                  ))}
                </span>
              )}
            </div>
          </Zoomable>
        </div>
      </div>

      <FrostedButton
        key={drawn ? 'delete' : 'add'}
        icon={drawn ? 'delete-m' : 'add-bbox-m'}
        label={drawn ? t('Remove') : t('Add')}
        data-testid={drawn ? 'pmScanEditBBoxDelete' : 'pmScanEditBBoxAdd'}
        className={drawn ? `${styles.tool} ${styles.delete}` : styles.tool}
        onClick={() => (drawn ? void tellIfLost(boxes.boxDeleted()) : addInMiddle())}
      />
      <Foot ground="transparent">
        {drawn ? (
          <>
            <PrimaryButton tone="grey" onClick={() => boxes.boxCancelled()}>
              {t('Cancel')}
            </PrimaryButton>
            <PrimaryButton
              className={styles.confirm}
              onClick={() => void tellIfLost(boxes.boxConfirmed(size))}
            >
              {t('Confirm')}
            </PrimaryButton>
          </>
        ) : (
          <PrimaryButton
            onClick={() => (parts.length > 0 ? review.pileStepChanged('classification') : onClose())}
          >
            {parts.length > 0 ? t('Next') : t('Close')}
          </PrimaryButton>
        )}
      </Foot>
    </div>
  )
}

function placeOf({ left, top, right, bottom }: Box, zoom: number): CSSProperties {
  const place = {
    '--zoom': zoom,
    left: `${left * 100}%`,
    top: `${top * 100}%`,
    width: `${(right - left) * 100}%`,
    height: `${(bottom - top) * 100}%`,
  }
  return place as CSSProperties
}
