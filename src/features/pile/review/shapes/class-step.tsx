import { useCallback, useMemo } from 'react'
import type { PilePart } from '../../../../core/models/pile-part'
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

/** Second step of a review: is each brick what it was taken for? Looking through the list is what counts. */
export function ClassStepPage({ review, hints, onBack, onClose }: ReviewStepProps) {
  const t = useText()
  const { pile } = review
  const { catalogue, tips } = review.services
  const photo = useStateOf(review, ({ scan }) => scan!.imageUrl)
  const parts = useStateOf(pile, (state) => state.parts)
  const recognising = useStateOf(pile, (state) => state.recognising)
  const picked = useStateOf(review, (state) => state.picked)
  const isHelping = useStateOf(hints, ({ isOpen }) => isOpen)

  const ask = useCallback(
    (some: readonly PilePart[]) =>
      openPartFinder({
        catalogue,
        photo,
        parts: some,
        isWholeScan: some.length === pile.state.parts.length,
        onPick: (shape, named) => {
          void trySaveWithToast(review.partsReplaced(named, shape))
          return review.nextDoubtful(named)
        },
      }),
    [catalogue, photo, review, pile],
  )
  const tap = useCallback(
    (part: PilePart) => (review.state.picked ? review.selectionToggled(part) : void ask([part])),
    [review, ask],
  )
  const pick = useCallback((part: PilePart) => review.selectionToggled(part), [review])
  const remove = useCallback((part: PilePart) => void trySaveWithToast(pile.partDeleted(part)), [pile])

  const rows = useMemo(
    () =>
      parts.map((part) => ({
        part,
        isPicked: picked?.has(part.partId),
        isRecognising: recognising.has(part.partId),
      })),
    [parts, picked, recognising],
  )
  const draw = useCallback(
    (row: (typeof rows)[number], index: number) => (
      <ClassStepRow {...row} {...{ index, photo }} onTap={tap} onLongPress={pick} onDelete={remove} />
    ),
    [photo, tap, pick, remove],
  )

  return (
    <PartEditTip
      tips={tips}
      type="bulkEdit"
      isDue={parts.length > 1 && !isHelping}
      targetSelector="[data-testid=pmScanEditChangeStepToClass_1] > :first-child"
    >
      <div className={styles.page}>
        <ReviewBar title={t('Shapes')} onBack={onBack}>
          {picked ? (
            <TextButton className={styles.all} onClick={() => review.selectionSet(parts)}>
              {t('All')}
            </TextButton>
          ) : (
            <Progress review={review} onTap={() => hints.hintRequested()} />
          )}
        </ReviewBar>
        <HintPanel isOpen={isHelping} onClose={() => hints.hintClosed()}>
          <p>{t('Some bricks may need human attention to be correctly identified.')}</p>
          <VerifiedBar review={review} />
          <p>{t('Review the identified shapes to get more relevant building ideas.')}</p>
        </HintPanel>

        <div className={styles.list} data-testid="shapesList">
          {parts.length === 0 && <EmptyState icon="empty_search_ic" text={t('Nothing here yet')} />}
          <VirtualList
            rows={rows}
            keyOf={({ part }) => part.partId}
            heightOf={() => 114}
            onLastVisibleChange={(index) =>
              review.viewedPercentReported(Math.floor(((index + 1) * 100) / rows.length))
            }
          >
            {draw}
          </VirtualList>
        </div>

        <FloatingFooter background="var(--grey-1)">
          {picked ? (
            <PickedButtons
              review={review}
              action="Change shape"
              onAction={() => void ask(review.pickedParts)}
            />
          ) : (
            <NextButton review={review} onClose={onClose} />
          )}
        </FloatingFooter>
      </div>
    </PartEditTip>
  )
}

type Review = Pick<ReviewStepProps, 'review'>

/** It changes with the bricks as well as with how far the user has looked. */
function useVerified({ review }: Review) {
  const read = () => ({ done: Math.min(review.totalParts, review.verifiedParts), total: review.totalParts })
  useStateOf(review.pile, read)
  return useStateOf(review, read)
}

function Progress({ review, onTap }: Review & { onTap: () => void }) {
  return <ProgressPill {...useVerified({ review })} onTap={onTap} />
}

function VerifiedBar({ review }: Review) {
  return <PocketVerificationBar {...useVerified({ review })} />
}

function NextButton({ review, onClose }: Pick<ReviewStepProps, 'review' | 'onClose'>) {
  const t = useText()
  const { done, total } = useVerified({ review })
  const isDone = done === total
  const isEmpty = useStateOf(review.pile, ({ parts }) => parts.length === 0)
  if (isEmpty) return <PrimaryButton onClick={onClose}>{t('Close')}</PrimaryButton>
  const goOn = () => {
    if (isDone) review.analytics.shapesConfirmed(review)
    else review.analytics.laterTapped(review)
    review.stepChanged('colorize')
  }
  return (
    <PrimaryButton tone={isDone ? 'orange' : 'grey'} data-testid="pmScanEditChangeStepToColor" onClick={goOn}>
      {isDone ? t('Next') : t('Later')}
    </PrimaryButton>
  )
}
