import { useNavigator } from '../../core/navigation/navigator'
import { useText } from '../../l10n'
import { PrimaryButton } from '../buttons/primary-button'
import { EmptyState } from '../empty-state/empty-state'

/** Shown when the content of a page no longer exists. The button leads back. */
export function GoneState({ text }: { text?: string }) {
  const t = useText()
  const navigator = useNavigator()
  return (
    <div role="alert">
      <EmptyState
        icon="empty_search_ic"
        text={text ?? t('This is no longer here')}
        action={
          <PrimaryButton size="s" tone="grey" onClick={() => navigator.pop()}>
            {t('Back')}
          </PrimaryButton>
        }
      />
    </div>
  )
}
