import { isUnknown } from '../../../../core/models/part-shape'
import type { Brick } from '../../../../core/models/brick'
import {
  AppImage,
  Icon,
  Loader,
  PhotoCrop,
  PickMark,
  Pressable,
  useLongPress,
} from '../../../../design-system'
import { useText } from '../../../../l10n'
import { categoryLabel, partTitle } from '../../../catalogue'
import { accessibleNameOf } from '../../accessible-name'
import { isDoubtful } from '../review-bloc'
import styles from './class-step.module.css'
import { SwipeToDelete } from './swipe-to-delete'

interface ClassStepRowProps {
  photo: string
  brick: Brick
  index: number
  /** Whether the brick is selected; undefined unless the user is selecting several bricks. */
  isPicked?: boolean
  isRecognising: boolean
  onTap: (brick: Brick) => void
  onLongPress: (brick: Brick) => void
  onDelete: (brick: Brick) => void
}

/**
 * Shows a brick in the photo beside the catalogue picture of its shape, so that the user can compare them.
 */
export function ClassStepRow({
  photo,
  brick,
  index,
  isPicked,
  isRecognising,
  onTap,
  onLongPress,
  onDelete,
}: ClassStepRowProps) {
  const t = useText()
  const longPress = useLongPress(isRecognising ? undefined : () => onLongPress(brick))
  const isPicking = isPicked !== undefined
  const hasNoName = isUnknown(brick) && !isRecognising

  return (
    <SwipeToDelete
      label={t('Delete')}
      isDisabled={isPicking || isRecognising}
      onDelete={() => onDelete(brick)}
    >
      <Pressable
        {...longPress}
        className={styles.row}
        aria-label={
          hasNoName || isRecognising ? undefined : `${accessibleNameOf(brick, t)}, ${brick.partNum}`
        }
        aria-pressed={isPicked}
        disabled={isRecognising}
        data-unknown={(hasNoName && !isPicking) || undefined}
        data-picked={isPicked || undefined}
        data-testid={`pmScanEditChangeStepToClass_${index}`}
        onClick={() => onTap(brick)}
        onKeyDown={({ key }) => key === 'Delete' && !isPicking && onDelete(brick)}
      >
        <span className={styles.pair}>
          <PhotoCrop photo={photo} crop={brick.crop} className={styles.crop} />
          {isRecognising && (
            <span className={styles.picture}>
              <Loader size="m" />
            </span>
          )}
          {hasNoName && (
            <Icon
              name={brick.partNum === 'Unknown' ? 'feedback-m' : 'hide-m'}
              colour={isPicking ? 'var(--ink-soft)' : 'var(--white)'}
              className={styles.picture}
            />
          )}
          {!hasNoName && !isRecognising && (
            <AppImage src={brick.partImage} alt="" className={styles.picture} />
          )}
          {!hasNoName && !isRecognising && !isPicking && isDoubtful(brick) && (
            <span className={styles.doubtMark}>?</span>
          )}
          {isPicking && <PickMark isPicked={isPicked} isOnLight className={styles.mark} />}
        </span>
        <span className={styles.texts} data-testid={`pmScanEditClassStepPartNum_${index}`}>
          {isRecognising && <span className={styles.number}>{t('One moment…')}</span>}
          {hasNoName && (
            <>
              <span className={styles.size}>{partTitle(brick, t)}</span>
              <span className={styles.kind}>
                {brick.partNum === 'Unknown'
                  ? t('Marked as not present in catalogue')
                  : t('Tap to assign a\u00a0shape manually')}
              </span>
            </>
          )}
          {!hasNoName && !isRecognising && (
            <>
              <span className={styles.size}>{brick.partSize || t('No size')}</span>
              <span className={styles.number}>{brick.partNum}</span>
              <span className={styles.kind}>{categoryLabel(brick, t)}</span>
            </>
          )}
        </span>
      </Pressable>
    </SwipeToDelete>
  )
}
