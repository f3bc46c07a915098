/*
 * Fills the shared empty state with a fixed icon and translated texts; clearing the search is left
 * to the caller's `onClear`.
 */
import { useText } from '../../l10n'
import { TextButton } from '../buttons/text-button'
import { EmptyState } from './empty-state'

/** Shown when a search has no results. */
export function NothingFound({ onClear }: { onClear: () => void }) {
  const t = useText()
  return (
    <EmptyState
      icon="empty_search_ic"
      text={t('Nothing found')}
      action={<TextButton onClick={onClear}>{t('Clear search')}</TextButton>}
    />
  )
}
