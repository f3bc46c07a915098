import { isUnknown } from '../../../../core/models/part-shape'
import type { PilePart } from '../../../../core/models/pile-part'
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
import { kindOf, titleOf } from '../../../catalogue'
import { labelOf } from '../../label-of'
import { isDoubtful } from '../review-bloc'
import styles from './class-step.module.css'
import { SwipeAway } from './swipe-away'

interface ClassStepRowProps {
  photo: string
  part: PilePart
  index: number
  /** While several are being picked: whether this one is. */
  isPicked?: boolean
  isRecognising: boolean
  onTap: (part: PilePart) => void
  onLongPress: (part: PilePart) => void
  onDelete: (part: PilePart) => void
}

/** The brick in the photo beside its picture in the catalogue: equal at a glance, or not. */
export function ClassStepRow({
  photo,
  part,
  index,
  isPicked,
  isRecognising,
  onTap,
  onLongPress,
  onDelete,
}: ClassStepRowProps) {
  const t = useText()
  const longPress = useLongPress(isRecognising ? undefined : () => onLongPress(part))
  const isPicking = isPicked !== undefined
  const hasNoName = isUnknown(part) && !isRecognising

  return (
    <SwipeAway label={t('Delete')} isHeld={isPicking || isRecognising} onAway={() => onDelete(part)}>
      <Pressable
        {...longPress}
        className={styles.row}
        aria-label={hasNoName || isRecognising ? undefined : `${labelOf(part, t)}, ${part.partNum}`}
        aria-pressed={isPicked}
        disabled={isRecognising}
        data-unknown={(hasNoName && !isPicking) || undefined}
        data-picked={isPicked || undefined}
        data-testid={`pmScanEditChangeStepToClass_${index}`}
        onClick={() => onTap(part)}
        onKeyDown={({ key }) => key === 'Delete' && !isPicking && onDelete(part)}
      >
        <span className={styles.pair}>
          <PhotoCrop photo={photo} crop={part.crop} className={styles.crop} />
          {isRecognising && (
            <span className={styles.picture}>
              <Loader size="m" />
            </span>
          )}
          {hasNoName && (
            <Icon
              name={part.partNum === 'Unknown' ? 'feedback-m' : 'hide-m'}
              colour={isPicking ? 'var(--ink-soft)' : 'var(--white)'}
              className={styles.picture}
            />
          )}
          {!hasNoName && !isRecognising && (
            <AppImage src={part.partImage} alt="" className={styles.picture} />
          )}
          {!hasNoName && !isRecognising && !isPicking && isDoubtful(part) && (
            <span className={styles.doubt}>?</span>
          )}
          {isPicking && <PickMark isPicked={isPicked} isOnLight className={styles.mark} />}
        </span>
        <span className={styles.words} data-testid={`pmScanEditClassStepPartNum_${index}`}>
          {isRecognising && <span className={styles.number}>{t('One moment…')}</span>}
          {hasNoName && (
            <>
              <span className={styles.size}>{titleOf(part, t)}</span>
              <span className={styles.kind}>
                {part.partNum === 'Unknown'
                  ? t('Marked as not present in catalogue')
                  : t('Tap to assign a\u00a0shape manually')}
              </span>
            </>
          )}
          {!hasNoName && !isRecognising && (
            <>
              <span className={styles.size}>{part.partSize || t('No size')}</span>
              <span className={styles.number}>{part.partNum}</span>
              <span className={styles.kind}>{kindOf(part, t)}</span>
            </>
          )}
        </span>
      </Pressable>
    </SwipeAway>
  )
}
