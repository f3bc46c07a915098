import type { CraftReviewStatus } from '../../../core/api/types.generated'
import { FrostedBox, Icon } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './review-mark.module.css'

/** On a post that only its author sees: others see it soon, or never again. */
export function ReviewMark({ status, isShort }: { status: CraftReviewStatus; isShort?: boolean }) {
  const t = useText()
  if (status === 'APPROVED') return null
  const isHidden = status !== 'PENDING'
  const text = isHidden ? t('Only me') : t('Public soon')
  return (
    <FrostedBox
      className={isShort ? `${styles.mark} ${styles.short}` : styles.mark}
      role={isShort ? 'img' : undefined}
      aria-label={isShort ? text : undefined}
    >
      <Icon name={isHidden ? 'hide-m' : 'hourglass-S-slim'} size={isHidden ? 16 : undefined} />
      {!isShort && text}
    </FrostedBox>
  )
}
