import type { CraftReviewStatus } from '../../../core/api/types.generated'
import { FrostedBox, Icon } from '../../../design-system'
import { useText } from '../../../l10n'
import styles from './review-badge.module.css'

/** Badge on a post that only its author can see, because it isn't approved yet or was hidden. */
export function ReviewBadge({ status, isIconOnly }: { status: CraftReviewStatus; isIconOnly?: boolean }) {
  const t = useText()
  if (status === 'APPROVED') return null
  const isHidden = status !== 'PENDING'
  const text = isHidden ? t('Only me') : t('Public soon')
  return (
    <FrostedBox
      className={isIconOnly ? `${styles.badge} ${styles.iconOnly}` : styles.badge}
      role={isIconOnly ? 'img' : undefined}
      aria-label={isIconOnly ? text : undefined}
    >
      <Icon name={isHidden ? 'hide-m' : 'hourglass-S-slim'} size={isHidden ? 16 : undefined} />
      {!isIconOnly && text}
    </FrostedBox>
  )
}
