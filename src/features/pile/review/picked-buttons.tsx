import { PrimaryButton } from '../../../design-system'
import { type Text, useText } from '../../../l10n'
import type { PileBloc } from './pile-bloc'

interface PickedButtonsProps {
  review: PileBloc
  action: Text
  onAction: () => void
  className?: string
}

/** At the foot of a step while bricks are being picked: let go of them, or change them together. */
export function PickedButtons({ review, action, onAction, className }: PickedButtonsProps) {
  const t = useText()
  return (
    <>
      <PrimaryButton tone="grey" onClick={() => review.pileSelectionSet([])}>
        {t('Cancel')}
      </PrimaryButton>
      <PrimaryButton className={className} onClick={onAction}>
        {t(action)}
      </PrimaryButton>
    </>
  )
}
