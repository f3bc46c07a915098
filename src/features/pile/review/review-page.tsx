import { useEffect } from 'react'
import { useNavigator } from '../../../core/navigation/navigator'
import { useBackHandler } from '../../../core/navigation/use-back-handler'
import { useStateOf } from '../../../core/use-state-of'
import { ErrorState, GoneState, Loader } from '../../../design-system'
import { useText } from '../../../l10n'
import { setStatusBar } from '../../../platform/screen'
import { BoxStepPage } from './boxes/box-step'
import type { BoxStepBloc } from './boxes/box-step-bloc'
import { ClassStepPage } from './shapes/class-step'
import { ColourStepPage } from './colours/colour-step'
import { type ReviewBloc, scanEditSteps } from './review-bloc'
import { ReviewBar } from './review-bar'
import type { ReviewHintsBloc } from './review-hints-bloc'
import styles from './review-page.module.css'

interface ReviewProps {
  review: ReviewBloc
  boxes: BoxStepBloc
  hints: ReviewHintsBloc
}

export interface ReviewStepProps extends ReviewProps {
  /** Returns to the previous step, or closes the review. */
  onBack: () => void
  /** Closes the whole review. Called by the button for the next step if the scan contains no bricks. */
  onClose: () => void
  /** Called when the user has finished the last step. */
  onDone: () => void
}

const stepPages = { detection: BoxStepPage, classification: ClassStepPage, colorize: ColourStepPage }

/** Guides the user through the three steps of a review: boxes, shapes and colours. */
export function ReviewPage({
  args,
  ...holders
}: ReviewProps & { args: { scanId?: string; isNew?: boolean } }) {
  const navigator = useNavigator()
  const { review } = holders
  const { status, step } = useStateOf(review, ({ status, step }) => ({ status, step }))
  const Step = stepPages[step]
  useEffect(() => setStatusBar(step === 'detection' ? '#ccc4bc' : '#f3f1f0'), [step])
  useReviewBack(holders)

  if (status !== 'success') return <LoadingPage review={review} />
  return (
    <>
      <Step
        {...holders}
        onBack={() => {
          if (!review.stepBack()) navigator.pop()
        }}
        onClose={() => navigator.pop()}
        onDone={() => {
          if (!args.isNew || !args.scanId) return navigator.pop()
          review.analytics.successShown(review)
          void navigator.replace('/pocketEditSuccess', { scanId: args.scanId })
        }}
      />
    </>
  )
}

/**
 * Lets the phone's Back button return to the previous step. While the user is editing a box or selecting
 * bricks, Back cancels that instead.
 */
function useReviewBack({ review, boxes }: ReviewProps): void {
  const isEditingBox = useStateOf(boxes, ({ editedBrick }) => editedBrick !== null)
  const isPicking = useStateOf(review, ({ picked }) => picked !== null)
  const step = useStateOf(review, (state) => state.step)
  const isEditing = isEditingBox || isPicking
  useBackHandler(
    (isEditing || step !== 'detection') && `${step} ${isEditing}`,
    () => {
      if (isEditingBox) boxes.boxCancelled()
      else if (isPicking) review.selectionSet([])
      else review.stepBack()
    },
    scanEditSteps.indexOf(step) + Number(isEditing),
  )
}

/** Shown while the scan is loading, or if that fails. */
function LoadingPage({ review }: Pick<ReviewProps, 'review'>) {
  const t = useText()
  const navigator = useNavigator()
  const status = useStateOf(review, (state) => state.status)

  return (
    <div className={styles.page}>
      <ReviewBar title={t('Bounding boxes')} onBack={() => navigator.pop()} />
      <div className={status === 'loading' ? styles.frame : styles.message}>
        {status === 'error' && <ErrorState onRetry={() => void review.load()} />}
        {status === 'gone' && <GoneState text={t('This pocket is no longer here')} />}
        {status === 'loading' && <Loader />}
      </div>
      {status === 'loading' && <p className={styles.loadingText}>{t('One moment…')}</p>}
    </div>
  )
}
