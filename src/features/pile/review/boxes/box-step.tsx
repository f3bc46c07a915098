import { type CSSProperties, useRef } from 'react'
import { useStateOf } from '../../../../core/use-state-of'
import { FloatingFooter, FrostedButton, PrimaryButton, usePhotoSize } from '../../../../design-system'
import { useText } from '../../../../l10n'
import { soundFeedback } from '../../../../platform/sound-feedback'
import { trySaveWithToast } from '../../try-save-with-toast'
import { BoxPhoto } from './box-photo'
import styles from './box-step.module.css'
import { HintPanel } from '../hint-panel'
import { HelpPill, ReviewBar } from '../review-bar'
import type { ReviewStepProps } from '../review-page'
import type { PhotoPoint } from './use-box-gestures'

/** First step of a review, in which the user checks that every brick has a box. */
export function BoxStepPage({ review, boxes, hints, onBack, onClose }: ReviewStepProps) {
  const t = useText()
  const view = useRef<HTMLDivElement>(null)
  const photo = useRef<HTMLDivElement>(null)
  const { id: scanId, imageUrl } = useStateOf(review, (state) => state.scan)!
  const size = usePhotoSize(imageUrl)
  const bricks = useStateOf(review.pile, (state) => state.bricks)
  const editedBrick = useStateOf(boxes, (state) => state.editedBrick)
  const isHintOpen = useStateOf(hints, ({ isOpen }) => isOpen)

  const addBox = ({ x, y }: PhotoPoint) => {
    soundFeedback.playHapticFeedback('mediumImpact')
    boxes.boxAdded(x, y, scanId, size)
  }

  /** Adds a box in the centre of the visible part of the photo. */
  const addBoxInCentre = () => {
    const viewRect = view.current!.getBoundingClientRect()
    const photoRect = photo.current!.getBoundingClientRect()
    addBox({
      x: (viewRect.left + viewRect.width / 2 - photoRect.left) / photoRect.width,
      y: (viewRect.top + viewRect.height / 2 - photoRect.top) / photoRect.height,
    })
  }

  return (
    <div className={styles.page}>
      <ReviewBar title={t('Bounding boxes')} onBack={onBack}>
        <HelpPill onTap={() => hints.hintRequested()} />
      </ReviewBar>
      <HintPanel isOpen={isHintOpen} onClose={() => hints.hintClosed()}>
        <p>{t('Every brick should have a surrounding box')}</p>
      </HintPanel>

      <div className={styles.photoArea}>
        <div
          ref={view}
          className={styles.view}
          style={{ '--ratio': size.width / size.height } as CSSProperties}
        >
          <BoxPhoto photo={photo} review={review} boxes={boxes} size={size} onAdd={addBox} />
        </div>
      </div>

      <FrostedButton
        key={editedBrick ? 'delete' : 'add'}
        icon={editedBrick ? 'delete-m' : 'add-bbox-m'}
        label={editedBrick ? t('Remove') : t('Add')}
        data-testid={editedBrick ? 'pmScanEditBBoxDelete' : 'pmScanEditBBoxAdd'}
        className={editedBrick ? `${styles.tool} ${styles.delete}` : styles.tool}
        onClick={() => (editedBrick ? void trySaveWithToast(boxes.boxDeleted()) : addBoxInCentre())}
      />
      <FloatingFooter background="transparent">
        {editedBrick ? (
          <>
            <PrimaryButton tone="grey" onClick={() => boxes.boxCancelled()}>
              {t('Cancel')}
            </PrimaryButton>
            <PrimaryButton
              className={styles.confirm}
              onClick={() => void trySaveWithToast(boxes.boxConfirmed(size))}
            >
              {t('Confirm')}
            </PrimaryButton>
          </>
        ) : (
          <PrimaryButton
            key="next"
            onClick={() => (bricks.length > 0 ? review.stepChanged('classification') : onClose())}
          >
            {bricks.length > 0 ? t('Next') : t('Close')}
          </PrimaryButton>
        )}
      </FloatingFooter>
    </div>
  )
}
