import { PrimaryButton } from '../../../design-system'
import { type Text, useText } from '../../../l10n'
import type { ReviewBloc } from './review-bloc'

interface PickedButtonsProps {
  review: ReviewBloc
  action: Text
  onAction: () => void
  className?: string
}

/**
 * Buttons shown while the user is selecting bricks. They cancel the selection, or change all selected bricks.
 */
export function PickedButtons({ review, action, onAction, className }: PickedButtonsProps) {
  const t = useText()
  return (
    <>
      <PrimaryButton tone="grey" onClick={() => review.selectionSet([])}>
        {t('Cancel')}
      </PrimaryButton>
      <PrimaryButton className={className} onClick={onAction}>
        {t(action)}
      </PrimaryButton>
    </>
  )
}
