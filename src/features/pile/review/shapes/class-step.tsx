import { useCallback, useMemo } from 'react'
import type { Brick } from '../../../../core/models/brick'
import { useStateOf } from '../../../../core/use-state-of'
import { EmptyState, FloatingFooter, VirtualList, PrimaryButton, TextButton } from '../../../../design-system'
import { useText } from '../../../../l10n'
import { openPartFinder } from '../../../catalogue'
import { PartEditTip } from '../../../part-tips'
import { PocketVerificationBar } from '../../../pockets'
import { trySaveWithToast } from '../../try-save-with-toast'
import { ClassStepRow } from './class-step-row'
import styles from './class-step.module.css'
import { HintPanel } from '../hint-panel'
import { PickedButtons } from '../picked-buttons'
import { ProgressPill, ReviewBar } from '../review-bar'
import type { ReviewStepProps } from '../review-page'

/**
 * Second step of a review, in which the user checks the shapes. Bricks count as reviewed once the user has
 * scrolled past them.
 */
export function ClassStepPage({ review, hints, onBack, onClose }: ReviewStepProps) {
  const t = useText()
  const { pile } = review
  const { catalogue, tips } = review.services
  const photo = useStateOf(review, ({ scan }) => scan!.imageUrl)
  const bricks = useStateOf(pile, (state) => state.bricks)
  const recognising = useStateOf(pile, (state) => state.recognising)
  const picked = useStateOf(review, (state) => state.picked)
  const isHintOpen = useStateOf(hints, ({ isOpen }) => isOpen)

  const openFinder = useCallback(
    (selectedBricks: readonly Brick[]) =>
      openPartFinder({
        catalogue,
        photo,
        bricks: selectedBricks,
        isWholeScan: selectedBricks.length === pile.state.bricks.length,
        onPick: (shape, namedBricks) => {
          void trySaveWithToast(review.bricksReplaced(namedBricks, shape))
          return review.nextDoubtful(namedBricks)
        },
      }),
    [catalogue, photo, review, pile],
  )
  const handleTap = useCallback(
    (brick: Brick) => (review.state.picked ? review.selectionToggled(brick) : void openFinder([brick])),
    [review, openFinder],
  )
  const togglePicked = useCallback((brick: Brick) => review.selectionToggled(brick), [review])
  const deleteBrick = useCallback((brick: Brick) => void trySaveWithToast(pile.brickDeleted(brick)), [pile])

  const rows = useMemo(
    () =>
      bricks.map((brick) => ({
        brick,
        isPicked: picked?.has(brick.partId),
        isRecognising: recognising.has(brick.partId),
      })),
    [bricks, picked, recognising],
  )
  const renderRow = useCallback(
    (row: (typeof rows)[number], index: number) => (
      <ClassStepRow
        {...row}
        {...{ index, photo }}
        onTap={handleTap}
        onLongPress={togglePicked}
        onDelete={deleteBrick}
      />
    ),
    [photo, handleTap, togglePicked, deleteBrick],
  )

  return (
    <PartEditTip
      tips={tips}
      type="bulkEdit"
      isDue={bricks.length > 1 && !isHintOpen}
      targetSelector="[data-testid=pmScanEditChangeStepToClass_1] > :first-child"
    >
      <div className={styles.page}>
        <ReviewBar title={t('Shapes')} onBack={onBack}>
          {picked ? (
            <TextButton className={styles.selectAll} onClick={() => review.selectionSet(bricks)}>
              {t('All')}
            </TextButton>
          ) : (
            <Progress review={review} onTap={() => hints.hintRequested()} />
          )}
        </ReviewBar>
        <HintPanel isOpen={isHintOpen} onClose={() => hints.hintClosed()}>
          <p>{t('Some bricks may need human attention to be correctly identified.')}</p>
          <VerifiedBar review={review} />
          <p>{t('Review the identified shapes to get more relevant building ideas.')}</p>
        </HintPanel>

        <div className={styles.list} data-testid="shapesList">
          {bricks.length === 0 && <EmptyState icon="empty_search_ic" text={t('Nothing here yet')} />}
          <VirtualList
            rows={rows}
            keyOf={({ brick }) => brick.partId}
            heightOf={() => 114}
            onLastVisibleChange={(index) =>
              review.viewedPercentReported(Math.floor(((index + 1) * 100) / rows.length))
            }
          >
            {renderRow}
          </VirtualList>
        </div>

        <FloatingFooter background="var(--grey-1)">
          {picked ? (
            <PickedButtons
              review={review}
              action="Change shape"
              onAction={() => void openFinder(review.pickedBricks)}
            />
          ) : (
            <NextButton review={review} onClose={onClose} />
          )}
        </FloatingFooter>
      </div>
    </PartEditTip>
  )
}

type ReviewProps = Pick<ReviewStepProps, 'review'>

/**
 * Observes both `review.pile` and `review`, because the progress depends on the bricks and on the scroll
 * position.
 */
function useReviewProgress({ review }: ReviewProps) {
  const read = () => ({ done: Math.min(review.totalParts, review.verifiedParts), total: review.totalParts })
  useStateOf(review.pile, read)
  return useStateOf(review, read)
}

function Progress({ review, onTap }: ReviewProps & { onTap: () => void }) {
  return <ProgressPill {...useReviewProgress({ review })} onTap={onTap} />
}

function VerifiedBar({ review }: ReviewProps) {
  return <PocketVerificationBar {...useReviewProgress({ review })} />
}

function NextButton({ review, onClose }: Pick<ReviewStepProps, 'review' | 'onClose'>) {
  const t = useText()
  const { done, total } = useReviewProgress({ review })
  const isDone = done === total
  const isEmpty = useStateOf(review.pile, ({ bricks }) => bricks.length === 0)
  if (isEmpty) return <PrimaryButton onClick={onClose}>{t('Close')}</PrimaryButton>
  const continueReview = () => {
    if (isDone) review.analytics.shapesConfirmed(review)
    else review.analytics.laterTapped(review)
    review.stepChanged('colorize')
  }
  return (
    <PrimaryButton
      tone={isDone ? 'orange' : 'grey'}
      data-testid="pmScanEditChangeStepToColor"
      onClick={continueReview}
    >
      {isDone ? t('Next') : t('Later')}
    </PrimaryButton>
  )
}
